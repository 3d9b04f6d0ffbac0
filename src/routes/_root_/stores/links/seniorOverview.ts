import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { noteZones } from '../records/clocks.ts';
import { deviceCache } from '../records/declarations.ts';
import type { DeviceRecord, DeviceSummary, Routine } from '../records/types.ts';
import { listenToList } from '../services/listen.ts';

/* What a caregiver's dashboard follows of each senior. Nothing here touches the stores of the person on screen. */

const clientError = errorReporter('_root_/stores/seniorOverview');

/** Gets null when the records can't be read. */
type Listener<Value> = (value: Value | null) => void;

const failing = (functionName: string, seniorId: string, listener: Listener<never>) => (error: Error) => {
  clientError(error, functionName, undefined, { params: { seniorId } });
  listener(null);
};

/** The devices also go into `deviceCache`, so their codes and push tokens are left out. */
export function syncSeniorDevices(seniorId: string, onDevices: Listener<DeviceSummary[]>): () => void {
  return listenToList<DeviceRecord>(
    {
      query: ({ db, collection, query, where }) =>
        query(collection(db, 'devices'), where('linkedSeniorProfileIds', 'array-contains', seniorId)),
      idField: 'deviceId'
    },
    (records) => {
      noteZones(seniorId, { devices: records });
      const devices = records.map(({ deviceId, deviceType, deviceModel, linkedSeniors, lastActive }) => ({
        deviceId,
        deviceType,
        name: linkedSeniors?.[seniorId]?.deviceName || deviceModel || 'Unknown Device',
        lastActive
      }));
      deviceCache.update((cache) => ({ ...cache, [seniorId]: devices }));
      onDevices(devices);
    },
    failing('syncSeniorDevices', seniorId, onDevices)
  );
}

/** Forgets the devices of seniors whom the user no longer follows. */
export function keepDevicesOf(seniorIds: string[]): void {
  deviceCache.update((cache) => Object.fromEntries(Object.entries(cache).filter(([id]) => seniorIds.includes(id))));
}

/** The titles by the routines' ids. */
export function syncRoutineTitles(seniorId: string, onTitles: Listener<Map<string, string>>): () => void {
  return listenToList<Routine>(
    {
      query: ({ db, collection, query, where }) =>
        query(collection(db, 'routines'), where('seniorProfileId', '==', seniorId), where('isDeleted', '==', false))
    },
    (routines) => {
      noteZones(seniorId, { routines });
      onTitles(new Map(routines.map(({ id, title }) => [id, title ?? ''])));
    },
    failing('syncRoutineTitles', seniorId, onTitles)
  );
}

/** Visits from a day on (such as "2026-07-04"), the first one first. */
export function syncUpcomingAppointments(
  seniorId: string,
  firstDay: string,
  onVisits: Listener<Routine[]>
): () => void {
  const moment = ({ appointmentDate, appointmentTime }: Routine) => `${appointmentDate} ${appointmentTime ?? ''}`;
  return listenToList<Routine>(
    {
      query: ({ db, collection, query, where, orderBy }) =>
        query(
          collection(db, 'routines'),
          where('seniorProfileId', '==', seniorId),
          where('isDeleted', '==', false),
          where('isActive', '==', true),
          where('routineTypeCode', '==', 'doctor-appointment'),
          where('appointmentDate', '>=', firstDay),
          orderBy('appointmentDate', 'asc')
        )
    },
    (visits) => onVisits(visits.toSorted((one, other) => moment(one).localeCompare(moment(other)))),
    failing('syncUpcomingAppointments', seniorId, onVisits)
  );
}
