import { randomUUID } from 'node:crypto';
import type { Backend } from '../tests/helpers/backend.ts';
import { type Account, createAccount } from '../tests/helpers/people.ts';

/** A medicine for every day at that time in UTC. */
export const aMedicine = (seniorProfileId: string, name: string, time: Date) => ({
  seniorProfileId,
  routineTypeCode: 'medication',
  title: name,
  details: '',
  time: time.toISOString().slice(11, 16),
  timezone: 'UTC',
  frequencyType: 'every-day',
  isActive: true,
  isDeleted: false,
  meds: [{ id: '1', name, type: 'tablet', dose: '5 mg', amount: '1' }],
  vitals: [],
  createdAt: new Date(),
  updatedAt: new Date()
});

export const inHours = (hours: number) => new Date(Date.now() + hours * 3_600_000);

/** A senior with three medicines, of which "Ramipril" comes next. None rings while she is being measured. */
export async function createSenior(backend: Backend): Promise<Account> {
  const senior = await createAccount(backend, 'senior', { nickname: 'Margaret' });
  for (const [index, name] of ['Ramipril', 'Metformin', 'Vitamin D'].entries()) {
    await backend.documents.set(`routines/${randomUUID()}`, aMedicine(senior.uid, name, inHours(index + 1)));
  }
  return senior;
}
