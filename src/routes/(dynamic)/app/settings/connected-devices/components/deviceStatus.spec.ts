import { expect, test } from 'vitest';
import { pickAlerts } from '#stores/devices/deviceAlerts.ts';
import { activeSeniorProfileId, seniorZones } from '#stores/records/declarations.ts';
import type { AlertScheduleDevice, DeviceRecord, LinkedSeniorEntry } from '#stores/records/types.ts';
import { deviceAlertStatus, standingOf } from './deviceStatus.ts';

const at = (hour: number, minute = 0, second = 0) => new Date(2026, 2, 5, hour, minute, second);
const now = at(8, 2).getTime();
const alert = (status: string, hour: number) =>
  ({ status, setSystemAlarm: at(hour), soundAt: at(hour, 0, 30), alertedAt: null }) as AlertScheduleDevice;
const off = { displayAlert: false, activeSound: false };

test.each<[string, AlertScheduleDevice[], Partial<LinkedSeniorEntry>, object]>([
  ['no alerts', [], {}, { serviceStatus: '—', upcomingAlert: '—', lastAlert: '—', ...off }],
  [
    'the next to come, not the one made last',
    [alert('waiting', 20), alert('waiting', 9)],
    {},
    {
      serviceStatus: 'Waiting',
      upcomingAlert: '05/03/2026 09:00:00',
      activeSound: true,
      soundAt: '05/03/2026 09:00:30'
    }
  ],
  [
    'ringing, with its successor waiting',
    [alert('waiting', 20), alert('ringing', 8)],
    {},
    { serviceStatus: 'Ringing' }
  ],
  ['no sounds', [alert('waiting', 9)], { audioDelay: '-1' }, { displayAlert: true, activeSound: false }],
  ['switched off', [alert('cancelled', 9)], { isActive: false }, off],
  ['a silent monitor', [alert('active', 8)], { isSilentMonitor: true }, { serviceStatus: 'Silent', ...off }],
  [
    'what was called off never rang',
    [
      alert('cancelled', 12),
      { ...alert('cancelled', 8), setSystemAlarm: at(8, 1), updatedAt: at(7, 59) },
      alert('acknowledged', 8),
      alert('cancelled', 7)
    ],
    {},
    { serviceStatus: '—', lastAlert: '05/03/2026 08:00:00' }
  ]
])('%s', (_, alerts, entry, status) => {
  const open = alerts.filter(({ status }) => !['acknowledged', 'cancelled'].includes(status));
  expect(deviceAlertStatus(pickAlerts(open, alerts, now), entry, now)).toMatchObject(status);
});

test.each([
  [4, 'Now'],
  [59, '59s ago'],
  [90, '1m ago'],
  [86_399, '23h ago'],
  [86_400, '04/03/2026 08:02:00']
])('an answer %i seconds ago is "%s"', (seconds, text) => {
  expect(deviceAlertStatus({ answeredAt: new Date(now - seconds * 1000) }, {}, now).lastUserAction).toBe(text);
});

test.each([
  [at(7, 23), true, 'Online'],
  [at(7, 22), true, 'Offline'],
  [undefined, true, 'Offline'],
  [at(8, 1), false, 'Inactive']
])('last seen %s, active %s: %s', (lastActive, isActive, standing) => {
  expect(standingOf({ lastActive } as DeviceRecord, { isActive } as LinkedSeniorEntry, now)).toBe(standing);
});

test("a caregiver far away reads the senior's times", () => {
  seniorZones.set({ margaret: { routines: 'Pacific/Kiritimati', devices: '' } });
  activeSeniorProfileId.set('margaret');
  const alert = { status: 'waiting', setSystemAlarm: '2026-03-05T18:00:07Z' } as AlertScheduleDevice;
  expect(deviceAlertStatus({ current: alert }, {}, now).upcomingAlert).toBe('06/03/2026 08:00:07');
});
