import { toast } from 'svelte-sonner';
import { createToviraDeleteDialog } from '#lib/multi/stores/dialog.ts';
import { counted } from '#lib/multi/utils/numbers.ts';
import { nameSubject } from '#stores/records/nameSubject.ts';
import type { VitalReading, VitalType } from '#stores/records/types.ts';
import { deleteAllVitalReadingsByType, deleteVitalReading } from '#stores/vitals/vitalReadings.ts';
import { formatVitalValue, valueText } from '#stores/vitals/vitalValues.ts';
import { boldName, escapeMarkup } from '#ui/texts/formattedText.ts';
import { vitalScreens } from '../../components/vitalScreens.ts';

/* Both ask first. Then the question closes at once, and a toast follows the work. */

function nameOf(reading: VitalReading, isImperial: boolean): string {
  if (reading.type === 'blood-pressure-pulse') {
    return `${valueText(reading, 'systolic', isImperial)}/${valueText(reading, 'diastolic', isImperial)}`;
  }
  const value = formatVitalValue(reading, isImperial).trimEnd();
  return reading.type === 'other' ? `${reading.label}: ${value}` : value;
}

export function handleDeleteReading(reading: VitalReading, isImperial: boolean): void {
  const { noun } = vitalScreens[reading.type].table;
  createToviraDeleteDialog({
    title: 'Delete Reading',
    description: `Are you sure you want to delete this ${noun} reading (${boldName(nameOf(reading, isImperial))})? This action cannot be undone.`,
    deleteDialog: { cancelButtonMessage: 'No, Keep', continueButtonMessage: 'Yes, Delete' },
    callback: () =>
      void toast.promise(deleteVitalReading(reading.id), {
        loading: 'Deleting reading...',
        success: 'Reading deleted.',
        error: "Couldn't delete reading. Please try again."
      })
  });
}

export function handleResetReadings(seniorId: string, type: VitalType): void {
  const whose = escapeMarkup(nameSubject('', 'your '));
  createToviraDeleteDialog({
    title: 'Reset All Readings',
    description: `Are you sure you want to delete <b>all</b> ${whose}${type.replaceAll('-', ' ')} readings? This action cannot be undone.`,
    deleteDialog: { cancelButtonMessage: 'No, Keep', continueButtonMessage: 'Yes, Delete All' },
    callback: () =>
      void toast.promise(deleteAllVitalReadingsByType(seniorId, type), {
        loading: 'Deleting all readings...',
        success: (count) => `${counted(count, 'reading')} deleted.`,
        error: "Couldn't delete readings. Please try again."
      })
  });
}
