import { describe, expect, test } from 'vitest';
import { defaultCustomPermissions, defaultNotificationSettings, defaultReminderPreferences } from './defaults.ts';
import {
  normalizeDevice,
  normalizeProfile,
  normalizeProfileLink,
  normalizeRoutine,
  normalizeRoutineSchedule,
  normalizeVitalReading,
  type Normalized,
  type StoredRecord
} from './normalizers.ts';

const whole = (normalize: (stored: StoredRecord) => Normalized<object>, stored: StoredRecord = {}) =>
  normalize(stored).data as StoredRecord;

describe.each([
  ['profile', normalizeProfile, {}],
  ['link', normalizeProfileLink, {}],
  ['device', normalizeDevice, { linkedSeniors: { anna: {} } }],
  ['routine', normalizeRoutine, {}],
  ['occurrence', normalizeRoutineSchedule, {}],
  ['reading', normalizeVitalReading, { type: 'weight' }]
])('%s', (_kind, normalize, stored) => {
  test('is complete after one pass, and then nothing is written back', () => {
    const complete = whole(normalize, structuredClone(stored));
    expect(normalize(structuredClone(complete))).toEqual({ data: complete, updates: null });
  });
});

const profile = () => whole(normalizeProfile);
const { sound: _sound, ...settingsWithoutSound } = defaultNotificationSettings;
const { backup: _backup, ...delaysWithoutBackup } = defaultReminderPreferences.alertDisplayDelay;

test.each<[string, Normalized<object>, StoredRecord | null]>([
  ['null is a value', normalizeProfile({ ...profile(), nickname: null }), null],
  ['but no list', normalizeProfile({ ...profile(), insuranceCardPhotos: null }), { insuranceCardPhotos: [] }],
  [
    'settings are completed as a whole',
    normalizeProfile({ ...profile(), notificationSettings: { ...settingsWithoutSound, vibrationEnabled: false } }),
    { notificationSettings: { ...defaultNotificationSettings, vibrationEnabled: false } }
  ],
  [
    'a group of reminder preferences may lack an entry',
    normalizeProfile({
      ...profile(),
      reminderPreferences: { ...defaultReminderPreferences, alertDisplayDelay: delaysWithoutBackup }
    }),
    null
  ],
  [
    'a missing group is filled in',
    normalizeProfile({ ...profile(), reminderPreferences: { generalSettings: { snoozeDuration: '5m' } } }),
    {
      reminderPreferences: {
        ...defaultReminderPreferences,
        generalSettings: { ...defaultReminderPreferences.generalSettings, snoozeDuration: '5m' }
      }
    }
  ],
  [
    'a permission that is granted stays',
    normalizeProfileLink({ ...whole(normalizeProfileLink), customPermissions: { manageSchedules: true } }),
    { customPermissions: { ...defaultCustomPermissions, manageSchedules: true } }
  ],
  [
    "one senior's entry never touches another's",
    normalizeDevice({
      ...whole(normalizeDevice, { linkedSeniors: { anna: {} } }),
      linkedSeniors: { anna: null, eve: {} }
    }),
    expect.objectContaining({ 'linkedSeniors.eve.devicePriority': 'primary', 'linkedSeniors.eve.isActive': true })
  ],
  [
    'former frequencies replace what is stored',
    normalizeRoutine({ ...whole(normalizeRoutine), frequencyType: 'every-five-minutes', intervalValue: 5 }),
    { frequencyType: 'every-x-hours', intervalValue: 1 }
  ],
  ['an unknown kind of reading', normalizeVitalReading({ type: 'mood' }), { isDeleted: false, status: 'N', note: '' }]
])('%s', (_rule, { data, updates }, expected) => {
  expect(updates).toEqual(expected);
  const filled = Object.entries(updates ?? {}).filter(([field]) => !field.includes('.'));
  expect(data).toMatchObject(Object.fromEntries(filled));
});

test("a carer's device gives no time zone to a routine without one, and stores none", () => {
  const { timezone: _timezone, ...stored } = whole(normalizeRoutine);
  const zone = Intl.DateTimeFormat().resolvedOptions().timeZone;
  expect(normalizeRoutine(stored, true).updates).toEqual({ timezone: zone });
  expect(normalizeRoutine(stored, false)).toMatchObject({ data: { timezone: '' }, updates: null });
});
