// Records to put into a test's backend; `own` replaces single fields.
import { newRoutine } from '../../backend/seed.ts';
import type { Fields } from './backend.ts';

/** A medicine for eight in the morning. */
export const aRoutine = (seniorProfileId: string, title: string, own: Fields = {}): Fields => ({
  ...newRoutine(seniorProfileId, new Date(), 0, { routineTypeCode: 'medication', title, time: '08:00' }),
  ...own
});

/** The backend plans no occurrences for it, so nothing rings, whatever the hour. */
export const aSilentRoutine = (seniorProfileId: string, title: string) =>
  aRoutine(seniorProfileId, title, { isActive: false });
