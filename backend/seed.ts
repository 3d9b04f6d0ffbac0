// Whole records as the app's forms store them: what the demo people and the tests are made of.
import {
  defaultCustomPermissions,
  defaultNotificationSettings,
  defaultPrivacySecurity,
  defaultQuietHours,
  defaultReminderPreferences,
  newProfileAppearance
} from '#stores/records/defaults.ts';
import type { Profile, ProfileLink, Routine } from '#stores/records/types.ts';
import type { Fields } from './firestore/documents.ts';
import { newCode } from './firestore/linkCodes.ts';

type Person = Pick<Profile, 'email' | 'nickname' | 'isSenior' | 'isCaregiver'> & { role?: string };
export type NewRoutine = Omit<Routine, 'id' | 'specificDate'> & { specificDate: Date | null };

export function newProfile(uid: string, { email, nickname, isSenior, isCaregiver }: Person, now: Date): Profile {
  return {
    id: uid,
    supportId: newCode(now),
    createdAt: now,
    pulseAt: now,
    nickname,
    email,
    phone: '',
    registrationIP: '',
    registrationCountryCode: '',
    registrationCountryName: '',
    registrationRegionName: '',
    registrationCityName: '',
    registrationReferrerCode: '',
    registrationVisitorId: newCode(now),
    registrationDeviceModel: '',
    registrationProvider: 'email',
    referrer: '',
    binType: 'web',
    status: 'N',
    isDeleted: false,
    isSenior,
    isCaregiver,
    caregiverLinkCode: newCode(now),
    seniorLinkCode: newCode(now),
    linkCodesGeneratedAt: now,
    totalLinks: 0,
    linkedCaregiverIds: [],
    totalDevices: 0,
    notificationSettings: defaultNotificationSettings,
    reminderPreferences: defaultReminderPreferences,
    quietHours: defaultQuietHours,
    appearance: newProfileAppearance,
    privacySecurity: defaultPrivacySecurity,
    metricSystemId: 0,
    genderId: '',
    birthday: null,
    zodiacId: '',
    recoveryPhone: '',
    ssnHealthId: '',
    insurancePolicyNumber: '',
    insuranceCardPhotos: [],
    bloodType: '',
    allergies: '',
    chronicConditions: '',
    emergencyContact: '',
    primaryPhysician: '',
    allowEmergencyAccess: false,
    weight: 0,
    height: 0,
    note: '',
    photoMedia: null,
    socialPhotoSource: null,
    socialPhotoUrl: null
  };
}

export function newLink(seniorProfileId: string, caregiverProfileId: string, now: Date): Partial<ProfileLink> {
  return {
    seniorProfileId,
    caregiverProfileId,
    status: 'N',
    relationship: 'daughter',
    accessLevelCode: 'full-account-manager',
    customPermissions: defaultCustomPermissions,
    title: '',
    notes: '',
    photos: [],
    defaultPhotoId: null,
    isDisabledBySenior: false,
    disabledBySeniorAt: null,
    isDisabledByCaregiver: false,
    disabledByCaregiverAt: null,
    isDeleted: false,
    deletedAt: null,
    createdAt: now,
    updatedAt: now
  };
}

export function newRoutine(
  seniorProfileId: string,
  now: Date,
  sortOrderValue: number,
  own: Partial<NewRoutine>
): Fields {
  return {
    seniorProfileId,
    createdByRole: 'senior',
    createdByProfileId: seniorProfileId,
    createdAt: now,
    updatedAt: now,
    updatedBy: seniorProfileId,
    isDeleted: false,
    isActive: true,
    status: 'N',
    details: '',
    reminderIcon: 'reminder-icon-one',
    isReadRemindersAloud: false,
    timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    frequencyType: 'every-day',
    selectedDays: [],
    specificDate: null,
    specificDates: [],
    intervalValue: null,
    endDate: null,
    sortOrderValue,
    photos: [],
    meds: [],
    vitals: [],
    ...own
  };
}
