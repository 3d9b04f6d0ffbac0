// What the app would have stored for the demo people. All that follows from it is written by care itself.
import type { DeviceRecord, LinkedSeniorEntry, Media, VitalReading, VitalType } from '#stores/records/types.ts';
import { mealContextForHour } from '#stores/vitals/vitalStatus.ts';
import type { NewEvent } from '../care/activity.ts';
import { newCode } from '../firestore/linkCodes.ts';
import type { NewRoutine } from '../seed.ts';
import type { Senior } from './family.ts';

export const portrait = (fileName: string, now: Date): Media => ({
  id: crypto.randomUUID(),
  createdAt: now,
  fileName,
  fileTypeCode: 'photo',
  fileExtension: 'png',
  fileSizeInBytes: 0,
  downloadUrl: `/pictures/images/avatars/${fileName}.png`,
  sortOrderId: 0
});

/** A TV is linked by its code; a device without one is the senior's own. */
export const seniorEntry = (deviceName: string, linkCode: string, now: Date): LinkedSeniorEntry => ({
  deviceName,
  isActive: true,
  devicePriority: linkCode ? 'primary' : 'master',
  audioDelay: '0s',
  soundNotifications: true,
  isSilentMonitor: false,
  linkedAt: now,
  linkedViaCode: linkCode || 'auto-native',
  linkedDeviceModel: 'Phone',
  linkedIpAddress: '127.0.0.1'
});

const models = { mobile: 'Phone', tablet: 'Tablet', tv: 'TV' };

export function newDevice(
  deviceId: string,
  seniorId: string,
  { deviceType, deviceName }: Senior['devices'][number],
  now: Date
): DeviceRecord {
  const isTv = deviceType === 'tv';
  const linkCode = isTv ? newCode(now) : '';
  return {
    deviceId,
    deviceType,
    deviceBrand: 'Desk',
    deviceModel: isTv ? models.tv : `Desk ${models[deviceType]} (Android 14)`,
    deviceOsVersion: isTv ? 'Android TV 14' : 'Android 14',
    ...(isTv ? { deviceName, authUid: deviceId } : { timezone: Intl.DateTimeFormat().resolvedOptions().timeZone }),
    linkCode,
    linkCodeGeneratedAt: isTv ? now : null,
    linkedSeniorProfileIds: [seniorId],
    linkedSeniors: { [seniorId]: seniorEntry(deviceName, linkCode, now) },
    isOnline: true,
    lastActive: now,
    lastCheckIn: now,
    fcmToken: null,
    fcmTokenUpdatedAt: null,
    createdAt: now,
    updatedAt: now
  };
}

export function appointment({ doctor, specialty, inDays, time, place, notes }: Senior['visit'], today: Date) {
  const day = new Date(Date.UTC(today.getFullYear(), today.getMonth(), today.getDate() + inDays, 12));
  while ([6, 0].includes(day.getUTCDay())) day.setUTCDate(day.getUTCDate() + 1);
  return {
    routineTypeCode: 'doctor-appointment',
    title: `${doctor} (${specialty})`,
    details: notes,
    time,
    frequencyType: 'one-time-only',
    specificDate: day,
    appointmentDoctor: doctor,
    appointmentSpecialty: specialty.toLowerCase(),
    appointmentDate: day.toISOString().slice(0, 10),
    appointmentTime: time,
    appointmentLocation: place,
    appointmentReminderTemplate: 'standard',
    appointmentQuietFrom: '08:00',
    appointmentQuietUntil: '21:00',
    appointmentNeedsTransport: true,
    appointmentFastingRequired: false,
    appointmentBringTestResults: !!notes,
    appointmentNotes: notes || null
  } satisfies Partial<NewRoutine>;
}

type Reading = Omit<VitalReading, 'id' | 'measuredAt'> & { measuredAt: Date };

/** What a kind of reading stores beside its numbers. */
const extras: Partial<Record<VitalType, Partial<Reading>>> = {
  weight: { unit: 'kg' },
  'body-temperature': { unit: 'celsius' },
  other: { label: 'Waist', unit: 'cm' }
};

export function newReading(seniorId: string, senior: Senior, type: VitalType, daysAgo: number, now: Date): Reading {
  const values = Object.entries(senior.body[type]).map(([field, [usual, spread]], index) => {
    // Two waves that never fall into step look like life, and give the same month at every start.
    const value = usual + spread * (0.6 * Math.sin(daysAgo * 0.9 - 1) + 0.4 * Math.sin(daysAgo * 2.3 - 1 + index));
    const outlier = senior.outliers[daysAgo]?.[field as keyof VitalReading];
    return [field, outlier ?? Number(value.toFixed(Number.isInteger(spread) ? 0 : 1))];
  });
  return {
    seniorProfileId: seniorId,
    type,
    measuredAt: now,
    recordedByRole: 'senior',
    recordedByProfileId: seniorId,
    status: 'N',
    note: '',
    isDeleted: false,
    createdAt: now,
    updatedAt: now,
    ...extras[type],
    ...(type === 'blood-sugar-glucose' && { mealContext: mealContextForHour(now.getHours()) }),
    ...Object.fromEntries(values)
  };
}

const feedTexts: Record<VitalType, (reading: Reading) => string> = {
  'blood-pressure-pulse': (one) => `systolic: ${one.systolic}, diastolic: ${one.diastolic}, pulse: ${one.pulse}`,
  'blood-sugar-glucose': ({ glucose }) => `glucose: ${glucose}`,
  'heart-rate-pulse': ({ heartRate }) => `pulse: ${heartRate}`,
  weight: ({ weight }) => `weight: ${weight}`,
  'body-temperature': ({ temperature }) => `temperature: ${temperature}`,
  'oxygen-saturation': ({ spo2 }) => `oxygenSaturation: ${spo2}`,
  other: ({ label, value, unit }) => `${label}: ${value} ${unit}`
};

export function readingEvent(reading: Reading): NewEvent {
  const { seniorProfileId, type, unit, measuredAt } = reading;
  return {
    seniorId: seniorProfileId,
    type: 'vital_recorded',
    category: 'vitals',
    emoji: '📊',
    title: '',
    subtitle: feedTexts[type](reading),
    actorId: seniorProfileId,
    actorType: 'senior',
    actorName: 'Senior',
    metadata: { vitalType: type, ...(unit && type !== 'other' && { unit }) },
    createdAt: measuredAt
  };
}
