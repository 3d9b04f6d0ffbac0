import { defineParams } from '@sveltejs/kit/params';
import type { RoutineTypeCode } from '#stores/records/types.ts';
import { vitalTypes } from '#stores/vitals/vitalTypes.ts';

/** Every page loads this file, so it doesn't import the table of kinds with all its texts. */
const routineCodes: RoutineTypeCode[] = [
  'scheduled-routine',
  'medication',
  'health-measurement',
  'daily-habit',
  'safety-check-in',
  'doctor-appointment'
];

export const params = defineParams({
  vitalKind: (value) => vitalTypes.find((type) => type === value),
  routineKind: (value) => routineCodes.find((code) => code === value)
});
