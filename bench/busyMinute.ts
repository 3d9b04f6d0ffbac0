// `node --expose-gc bench/busyMinute.ts 2000`: so many seniors, each with a phone and a medicine at the same minute.
// A process of its own, so that its memory is the backend's alone. Prints what the ringing took.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { startBackend } from '../backend/main.ts';
import { newProfile } from '../backend/seed.ts';
import { aMedicine, inHours } from './senior.ts';

export type BusyMinute = { milliseconds: number; bytes: number };

/**
 * Without a number this is NaN: the loop adds nobody, and the check at the end throws, as no count
 * equals NaN.
 */
const seniors = Number(process.argv[2]);
const folder = mkdtempSync(join(tmpdir(), 'bench-'));
const backend = await startBackend({ port: 0, folder, hasDemoPeople: false });
const { documents, clock } = backend.context;

function heldBytes(): number {
  // Exists only with `--expose-gc`. Collecting first leaves what is really held, without garbage
  // that happens to lie around.
  gc!();
  return process.memoryUsage().heapUsed;
}
/**
 * Taken before the seniors are added, so the result covers their records as well as the ringing.
 */
const bytesBefore = heldBytes();

const due = inHours(1);
due.setSeconds(0, 0);
for (let number = 0; number < seniors; number++) {
  const id = `senior-${number}`;
  const person = { role: '', email: `${id}@example.com`, nickname: id, isSenior: true, isCaregiver: false };
  const phone = {
    deviceId: id,
    deviceType: 'mobile',
    fcmToken: `token-${id}`,
    linkedSeniorProfileIds: [id],
    linkedSeniors: { [id]: { deviceName: 'Phone', isActive: true, devicePriority: 'master', audioDelay: '0s' } }
  };
  documents.commit([
    { set: `profiles/${id}`, data: { ...newProfile(id, person, clock.now()) } },
    { set: `devices/${id}`, data: phone },
    { set: `routines/${id}`, data: aMedicine(id, 'Ramipril', due) }
  ]);
  // Lets the backend react to each senior here, outside the measured time.
  await nextTurn();
}

const startedAt = performance.now();
// Leaps to half a minute past the due time: from 10:00:30 to a dose at 11:00:00 it is 59.5 + 0.5 =
// 60 minutes.
clock.advance((due.getTime() - clock.now().getTime()) / 60_000 + 0.5);
await nextTurn();
const result: BusyMinute = { milliseconds: performance.now() - startedAt, bytes: heldBytes() - bytesBefore };

/**
 * Has to be read while the backend is still open. The figures count only if every phone rang, and
 * the check waits until the folder is removed.
 */
const ringing = documents.query('alertScheduleDevices', { where: [['status', '==', 'ringing']] }).length;
await backend.close();
rmSync(folder, { recursive: true });
if (ringing !== seniors) throw new Error(`${ringing} of ${seniors} phones rang.`);
console.log(JSON.stringify(result));
