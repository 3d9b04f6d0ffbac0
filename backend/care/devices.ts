// What follows from a change of a device: alarms join or leave it, its senior's count changes, or it shows who it is.
import { isDeepStrictEqual } from 'node:util';
import type { LinkedSeniorEntry } from '#stores/records/types.ts';
import type { Context } from '../context.ts';
import type { DocumentChange } from '../firestore/documents.ts';
import type { Book } from './book.ts';
import type { Device, People } from './people.ts';

export function createDeviceCare({ documents, clock, push }: Context, people: People, book: Book) {
  function count(seniorId: string) {
    const totalDevices = people.linkedDevicesOf(seniorId).length;
    const profile = people.personOf(seniorId);
    if (profile && (profile.totalDevices ?? 0) !== totalDevices) {
      documents.commit([{ update: `profiles/${seniorId}`, data: { totalDevices } }]);
    }
  }

  function identify(id: string, { fcmToken, deviceModel, deviceName, linkedSeniors = {} }: Device) {
    if (!fcmToken) return;
    const entries: Partial<LinkedSeniorEntry>[] = Object.values(linkedSeniors);
    // The request doesn't say whose list it came from, so a shared device shows only what holds for all its seniors.
    const shared = (field: 'deviceName' | 'devicePriority') =>
      entries.every((entry) => entry[field] === entries[0]![field]) ? entries[0]?.[field] : '';
    push.send(fcmToken, {
      data: {
        type: 'identify-device',
        deviceModel: deviceModel || id,
        deviceName: shared('deviceName') || deviceName || deviceModel || id,
        devicePriority: shared('devicePriority') ?? 'primary'
      }
    });
  }

  /** What is to be done after the change; most only say that the device is still there. */
  return function reactTo(change: DocumentChange): (() => void) | undefined {
    const [before, after] = [change.before ?? {}, change.after ?? {}] as [Device, Device];
    const [old, fresh] = [before.linkedSeniorProfileIds ?? [], after.linkedSeniorProfileIds ?? []];
    const seniors = [...new Set([...old, ...fresh])];
    const moved = seniors.filter((id) => old.includes(id) !== fresh.includes(id));
    const entriesOf = (id: string) => [before.linkedSeniors?.[id], after.linkedSeniors?.[id]];
    const changed = seniors.filter(
      (id) => moved.includes(id) || !isDeepStrictEqual(...(entriesOf(id) as [unknown, unknown]))
    );
    const isAsked = !!after.identifyRequest && !isDeepStrictEqual(before.identifyRequest, after.identifyRequest);
    if (!isAsked && !changed.length) return undefined;
    return () => {
      if (isAsked) identify(change.id, after);
      moved.forEach(count);
      for (const id of changed) book.refreshDevices(id, clock.now());
    };
  };
}
