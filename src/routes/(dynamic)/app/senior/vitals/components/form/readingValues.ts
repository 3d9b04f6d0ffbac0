import { formatClock } from '#stores/records/times.ts';
import type { VitalReading, VitalType } from '#stores/records/types.ts';
import { convertTemperature, convertWeight } from '#stores/vitals/units.ts';
import { temperatureUnit, vitalKinds, weightUnit, type VitalField } from '#stores/vitals/vitalKinds.ts';
import { mealContextForHour } from '#stores/vitals/vitalStatus.ts';
import { shownValue, toReadingDate } from '#stores/vitals/vitalValues.ts';
import { formatDate } from '#ui/pickers/dateWheel.ts';
import { vitalScreens } from '../vitalScreens.ts';

/* What the dialogs hold while a reading is entered or corrected, and the way from there to the record and back. */

export interface WheelColumn {
  label: string;
  /** In brackets; empty for none. */
  unit: string;
  min: number;
  max: number;
  default: number;
  /** Wheels know whole numbers only: 366 stands for 36.6. */
  isInTenths?: boolean;
}

const beats = { unit: '(BPM)', min: 30, max: 220, default: 70 };
const columns: Record<VitalField, WheelColumn> = {
  systolic: { label: 'Systolic', unit: '(mmHg)', min: 60, max: 250, default: 120 },
  diastolic: { label: 'Diastolic', unit: '(mmHg)', min: 30, max: 150, default: 80 },
  pulse: { label: 'Pulse', ...beats },
  glucose: { label: 'Glucose', unit: '(mg/dL)', min: 20, max: 600, default: 100 },
  heartRate: { label: 'Heart Rate', ...beats },
  weight: { label: 'Weight', unit: '(kg)', min: 20, max: 300, default: 75 },
  temperature: { label: 'Temperature', unit: '(°C)', min: 340, max: 420, default: 366, isInTenths: true },
  spo2: { label: 'SpO2', unit: '(%)', min: 70, max: 100, default: 98 },
  value: { label: 'Value', unit: '', min: 0, max: 999, default: 100 }
};

/** The kinds that are measured in two systems. */
const systems: Partial<
  Record<
    VitalType,
    { imperial: Partial<WheelColumn>; unit: (isImperial: boolean) => string; convert: typeof convertWeight }
  >
> = {
  weight: { imperial: { unit: '(lbs)', min: 44, max: 660, default: 165 }, unit: weightUnit, convert: convertWeight },
  'body-temperature': {
    imperial: { unit: '(°F)', min: 930, max: 1080, default: 979 },
    unit: temperatureUnit,
    convert: convertTemperature
  }
};

export const hasTwoSystems = (type: VitalType): boolean => type in systems;

export interface ReadingValues {
  /** One for each wheel. */
  numbers: number[];
  /** The system that the numbers are held in, whatever the profile says by now. */
  isImperial: boolean;
  /** Of a custom measurement. */
  label: string;
  unit: string;
  date: string;
  time: string;
}

export function wheelColumns(type: VitalType, isImperial: boolean, customUnit = ''): WheelColumn[] {
  return vitalKinds[type].fields.map((field) => ({
    ...columns[field],
    ...(isImperial && systems[type]?.imperial),
    ...(type === 'blood-pressure-pulse' && field === 'pulse' && { default: 80 }),
    ...(type === 'other' && customUnit.trim() && { unit: `(${customUnit.trim()})` })
  }));
}

export const dateAndTime = (moment: Date) => ({
  date: formatDate({ year: moment.getFullYear(), month: moment.getMonth() + 1, day: moment.getDate() }),
  time: formatClock(moment)
});

export function startValues(type: VitalType, isImperial: boolean): ReadingValues {
  const numbers = wheelColumns(type, isImperial).map((column) => column.default);
  return { numbers, isImperial, label: '', unit: '', ...dateAndTime(new Date()) };
}

const scaleOf = (field: VitalField) => (columns[field].isInTenths ? 10 : 1);

export function valuesOf(reading: VitalReading, isImperial: boolean): ReadingValues {
  const { type, label = '', unit = '', measuredAt } = reading;
  const numbers = vitalKinds[type].fields.map((field) =>
    Math.round((shownValue(reading, field, isImperial) ?? 0) * scaleOf(field))
  );
  return { numbers, isImperial, label, unit, ...dateAndTime(toReadingDate(measuredAt)) };
}

export const findLabelProblem = (type: VitalType, { label }: ReadingValues): string =>
  type === 'other' && !label.trim() ? 'Please enter a label.' : '';

type Measured = Pick<VitalReading, VitalField | 'mealContext' | 'label' | 'unit'> & { measuredAt: Date };

function measured(type: VitalType, { numbers, label, unit, date, time }: ReadingValues): Measured {
  return {
    measuredAt: new Date(`${date}T${time}`),
    ...Object.fromEntries(vitalKinds[type].fields.map((field, index) => [field, numbers[index]! / scaleOf(field)])),
    ...(type === 'blood-sugar-glucose' && { mealContext: mealContextForHour(parseInt(time)) }),
    ...(type === 'other' && { label: label.trim(), unit: unit.trim() })
  };
}

/** Of a new reading. It takes its seconds from the clock, so that two of the same minute keep their order. */
export function newFields(type: VitalType, values: ReadingValues, now = new Date()): Measured {
  const fields = measured(type, values);
  fields.measuredAt.setSeconds(now.getSeconds(), now.getMilliseconds());
  const unit = systems[type]?.unit(values.isImperial);
  return unit ? { ...fields, unit } : fields;
}

/** A wheel that stands where it was loaded gives the stored value back: 166 lbs, shown as 75 kg, would become 165. */
export function editedFields(reading: VitalReading, values: ReadingValues): Measured {
  const fields = measured(reading.type, values);
  const loaded = valuesOf(reading, values.isImperial).numbers;
  const system = systems[reading.type];
  for (const [index, field] of vitalKinds[reading.type].fields.entries()) {
    if (values.numbers[index] === loaded[index]) fields[field] = reading[field];
    else if (system) {
      fields[field] = system.convert(
        fields[field]!,
        system.unit(values.isImperial),
        reading.unit || system.unit(false)
      );
    }
  }
  return fields;
}

/** What the feed is told of a new reading. */
export function describeForFeed(type: VitalType, fields: Measured) {
  const { label, value, unit } = fields;
  const numbers = Object.entries(vitalScreens[type].told).map(([word, field]) => `${word}: ${fields[field]}`);
  return {
    subtitle: type === 'other' ? `${label}: ${value} ${unit}`.trimEnd() : numbers.join(', '),
    metadata: { vitalType: type, ...(hasTwoSystems(type) && { unit }) }
  };
}
