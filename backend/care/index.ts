// The care engine: makes the occurrences of routines, rings them when they are due, answers what people do, and tells
// the caregivers. All it knows lies in the records, so that it can be stopped at any moment and goes on where it was.
import { isDeepStrictEqual } from 'node:util';
import type { Context } from '../context.ts';
import type { DocumentChange, Fields } from '../firestore/documents.ts';
import { createAnswers } from './answers.ts';
import { createBook, pathOf } from './book.ts';
import { createNotes } from './notes.ts';
import { createSettle } from './occurrences.ts';
import { createPeople } from './people.ts';
import { createReadingCheck, type Reading } from './readings.ts';
import { isOver, isWaiting, type Occurrence, openStatuses } from './records.ts';
import { createReports } from './reports.ts';
import { resumeCare } from './resume.ts';
import { createRoutines } from './routines.ts';
import { createWakeUps } from './wakeUps.ts';

/** The fields of a record that a write changed. */
function changedFields({ before = {}, after = {} }: DocumentChange): string[] {
  const names = new Set([...Object.keys(before), ...Object.keys(after)]);
  return [...names].filter((name) => !isDeepStrictEqual(before[name], after[name]));
}

const listOf = (value: unknown) => (Array.isArray(value) ? (value as string[]) : []);

/** Whether a person meant to change the routine. Filled-in defaults and a new place in the list are no change. */
function isRoutineChange(change: DocumentChange): boolean {
  if (!change.before) return true;
  const changed = changedFields(change);
  const isMove = changed.every((name) => ['updatedAt', 'updatedBy', 'sortOrderValue'].includes(name));
  return changed.includes('updatedAt') && !(isMove && changed.includes('sortOrderValue'));
}

/** Whether a person touched the occurrence in a way that something follows from. */
function isAnswer({ before, after }: DocumentChange, now: Date): boolean {
  if (!before || !after) return false;
  const [old, fresh] = [before, after] as unknown as [Occurrence, Occurrence];
  if (!isOver(old)) return isWaiting(fresh) && fresh.care?.nextStepAt !== null;
  // Taken back by hand: what is still to come rings after all.
  const isReopened = !openStatuses.includes(old.status) && fresh.status === 'upcoming' && !fresh.isDeleted;
  return isReopened && fresh.scheduledTime > now;
}

export function startCare(context: Context) {
  const { documents, clock, faults, functions, push } = context;
  const people = createPeople(context);
  const book = createBook(context, people);
  const routines = createRoutines(context, people, book);
  const settle = createSettle(context, { book, routines, reports: createReports(context, people) });
  const notes = createNotes(context, people, settle);
  const checkReading = createReadingCheck(context, people);
  const now = () => clock.now();

  const wakeUps = createWakeUps(clock, (id, at) => {
    const next = documents.get<Occurrence>(pathOf(id))?.care?.nextStepAt;
    // It may have been answered or moved since.
    if (next && next <= at) settle(id, at);
  });

  const routinesOf = (seniorId: string) =>
    documents.query('routines', { where: [['seniorProfileId', '==', seniorId]] }).map(({ id }) => id);

  function countDevices(seniorId: string) {
    const totalDevices = people.linkedDevicesOf(seniorId).length;
    const profile = people.personOf(seniorId);
    if (profile && (profile.totalDevices ?? 0) !== totalDevices) {
      documents.commit([{ update: `profiles/${seniorId}`, data: { totalDevices } }]);
    }
  }

  function identify(deviceId: string, device: Fields) {
    const { fcmToken, deviceModel, deviceName, linkedSeniors } = device as {
      fcmToken?: string;
      deviceModel?: string;
      deviceName?: string;
      linkedSeniors?: Record<string, { deviceName?: string; devicePriority?: string }>;
    };
    const [entry] = Object.values(linkedSeniors ?? {});
    if (!fcmToken) return;
    push.send(fcmToken, {
      data: {
        type: 'identify-device',
        deviceModel: deviceModel || deviceId,
        deviceName: entry?.deviceName || deviceName || deviceModel || '',
        devicePriority: entry?.devicePriority ?? 'primary'
      }
    });
  }

  /** What follows from a change of a record, by its collection; undefined when nothing does. */
  const reactions: Record<string, (change: DocumentChange) => (() => void) | undefined> = {
    routines: (change) => (isRoutineChange(change) ? () => routines.renew(change.id, now()) : undefined),
    routineSchedules: (change) => (isAnswer(change, now()) ? () => settle(change.id, now()) : undefined),
    devices(change) {
      const { id, before, after = {} } = change;
      const [old, fresh] = [listOf(before?.linkedSeniorProfileIds), listOf(after.linkedSeniorProfileIds)];
      const isAsked = after.identifyRequest && !isDeepStrictEqual(before?.identifyRequest, after.identifyRequest);
      const seniors = [...new Set([...old, ...fresh])];
      const moved = seniors.filter((seniorId) => old.includes(seniorId) !== fresh.includes(seniorId));
      const entryOf = (device: Fields | undefined, seniorId: string) =>
        (device?.linkedSeniors as Fields | undefined)?.[seniorId];
      const changed = seniors.filter(
        (seniorId) =>
          moved.includes(seniorId) || !isDeepStrictEqual(entryOf(before, seniorId), entryOf(after, seniorId))
      );
      if (!isAsked && !changed.length) return undefined;
      return () => {
        if (isAsked) identify(id, after);
        moved.forEach(countDevices);
        for (const seniorId of changed) book.refreshDevices(seniorId, now());
      };
    },
    profiles({ id, before, after }) {
      if (!before || !after) return undefined;
      if (!before.isDeleted !== !after.isDeleted) {
        return () => routinesOf(id).forEach((routineId) => routines.renew(routineId, now()));
      }
      const isSame = isDeepStrictEqual(before.reminderPreferences, after.reminderPreferences);
      return isSame ? undefined : () => book.refreshDevices(id, now());
    },
    profileLinks: ({ id, before, after }) =>
      before && !before.isDeleted && (!after || after.isDeleted) ? () => notes.withdraw(id, now()) : undefined,
    vitalReadings: ({ id, before, after }) =>
      !before && after ? () => checkReading(id, after as Reading, now()) : undefined
  };

  async function react(steps: (() => void)[]) {
    await faults.delayCare();
    for (const step of steps) {
      if (isClosed) return;
      try {
        step();
      } catch (error) {
        console.error(error); // One broken record must not keep the others from being cared for.
      }
    }
  }

  let isClosed = false;
  documents.onCommit((changes) => {
    const steps = changes.flatMap((change) => reactions[change.collection]?.(change) ?? []);
    if (steps.length) void react(steps);
    for (const { collection, id, before, after } of changes) {
      if (collection !== 'routineSchedules' || !after) continue;
      const next = (after as unknown as Occurrence).care?.nextStepAt;
      if (next && next.getTime() !== (before as Occurrence | undefined)?.care?.nextStepAt?.getTime()) {
        wakeUps.add(id, next);
      }
    }
  });

  functions.register('triggerNoteAlert', notes.triggerNoteAlert);
  const endpoints = createAnswers(context, book, settle);
  resumeCare(context, { settle, routines, checkReading, wake: wakeUps.add });

  return {
    /** For devices that answer without a signed-in person. */
    endpoints,
    close() {
      isClosed = true;
      wakeUps.close();
    }
  };
}
