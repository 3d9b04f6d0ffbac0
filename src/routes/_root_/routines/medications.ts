import { capitalizeFirst } from '#lib/multi/utils/text.ts';
import type { Routine } from '#stores/records/types.ts';

/** A medicine as routines keep it: `dose` is its strength, `amount` how many are taken at a time. */
export type RoutineMed = Routine['meds'][number];

export const medicationTypes = [
  { value: 'tablet', label: 'Tablet', icon: 'icon-pill-duotone' },
  { value: 'capsule', label: 'Capsule', icon: 'icon-jar-label-duotone' },
  { value: 'liquid', label: 'Liquid', icon: 'icon-drop-duotone' },
  { value: 'topical', label: 'Topical/Cream', icon: 'icon-hand-soap-duotone' },
  { value: 'injection', label: 'Injection', icon: 'icon-syringe-duotone' },
  { value: 'inhaler', label: 'Inhaler', icon: 'icon-wind-duotone' },
  { value: 'drops', label: 'Drops', icon: 'icon-eyedropper-duotone' },
  { value: 'other', label: 'Other', icon: 'icon-first-aid-kit-duotone' }
];

export const findMedicationType = (type: string) =>
  medicationTypes.find(({ value }) => value === type) ?? medicationTypes[0]!;

/** "2 Tablet, 500 mg", as it stands under the name. */
export function dosageText({ amount, type, dose }: Omit<RoutineMed, 'id' | 'name'>): string {
  return `${amount} ${capitalizeFirst(type)}${dose && `, ${dose}`}`;
}

/** "Metformin 2 tablet, 500 mg, Ramipril 1 tablet". */
export const medicationsText = (meds: Omit<RoutineMed, 'id'>[]): string =>
  meds.map(({ name, amount, type, dose }) => `${name} ${amount} ${type}${dose && `, ${dose}`}`).join(', ');
