import { get } from 'svelte/store';
import { beforeEach, expect, test } from 'vitest';
import { alertQueue, dequeueAlert, enqueueAlert } from './alertQueue.ts';
import { currentDeviceId, linkedDevices, profile, webDeviceId } from '../records/declarations.ts';
import type { DeviceRecord, Profile } from '../records/types.ts';

const waiting = () => get(alertQueue).map(({ scheduleId }) => scheduleId);

beforeEach(alertQueue.reset);

test('an alert waits once, in the order of the routines, until it is taken off', () => {
  enqueueAlert('evening', { routineId: 'b' });
  enqueueAlert('morning', { routineId: 'a' });
  enqueueAlert('morning', { routineId: 'z' });
  expect(waiting()).toEqual(['morning', 'evening']);
  enqueueAlert('morning', { source: 'native-alarm-action' });
  expect(waiting()).toEqual(['evening', 'morning']);
  dequeueAlert('unknown');
  dequeueAlert();
  expect(waiting()).toEqual(['morning']);
});

test('that nobody has answered counts also for an alert that waits already', () => {
  for (const type of ['routine-alert', 'missed-dose-alert', 'routine-alert']) enqueueAlert('check-in', { type });
  expect(get(alertQueue)).toEqual([{ scheduleId: 'check-in', data: { type: 'missed-dose-alert' } }]);
});

test('no more than thirty alerts wait', () => {
  for (let number = 10; number < 41; number++) enqueueAlert(`alert-${number}`, {});
  expect(waiting()).toHaveLength(30);
  expect(waiting()[0]).toBe('alert-11');
});

test('a device that only watches over the senior never rings', () => {
  webDeviceId.set('tablet');
  profile.set({ id: 'margaret' } as Profile);
  const linkedSeniors = { margaret: { isSilentMonitor: true } };
  linkedDevices.set([{ deviceId: get(currentDeviceId), linkedSeniors } as unknown as DeviceRecord]);
  enqueueAlert('morning', {});
  expect(waiting()).toEqual([]);
});
