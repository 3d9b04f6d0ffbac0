import { maxLength, minLength, object, string } from 'zod/mini';
import { toMillis } from '#stores/records/times.ts';
import type { Media, Profile } from '#stores/records/types.ts';

export const genders = [
  { label: 'Prefer not to say', value: '0' },
  { label: 'Man', value: '1' },
  { label: 'Woman', value: '2' }
];

export const bloodTypes = [
  { label: 'Select Blood Type', value: '' },
  ...['A+', 'A-', 'B+', 'B-', 'AB+', 'AB-', 'O+', 'O-'].map((type) => ({ label: type, value: type })),
  { label: 'Unknown', value: '?' }
];

export const longestLine = 50;
export const longestNote = 500;
export const mostCards = 20;

export const missingRole = {
  title: 'Wait, we need to know your role!',
  description:
    'To give you the best experience, we need to know if you are here to take care of someone or if you need help with your own health routines. You can also be both!'
};

const line = (name: string) => maxLength(longestLine, `${name} cannot exceed ${longestLine} characters`);
const note = string().check(maxLength(longestNote, `Notes cannot exceed ${longestNote} characters`));

export const profileRules = object({
  nickname: string().check(minLength(1, 'Name is required'), line('Name')),
  ssnHealthId: string().check(line('Health ID')),
  insurancePolicyNumber: string().check(line('Policy Number')),
  allergies: note,
  chronicConditions: note,
  emergencyContact: note,
  primaryPhysician: note
});

/** The day in UTC, so that a birthday is the same all over the world; empty for what is no time. */
export function toUtcDay(time: Profile['birthday']): string {
  const date = new Date(time ? toMillis(time) : NaN);
  return Number.isNaN(date.getTime()) ? '' : date.toISOString().slice(0, 10);
}

export const toValues = (person: Profile) => ({
  nickname: person.nickname || '',
  birthday: toUtcDay(person.birthday),
  genderId: person.genderId || '0',
  isSenior: !!person.isSenior,
  isCaregiver: !!person.isCaregiver,
  ssnHealthId: person.ssnHealthId || '',
  insurancePolicyNumber: person.insurancePolicyNumber || '',
  bloodType: person.bloodType || '',
  allergies: person.allergies || '',
  chronicConditions: person.chronicConditions || '',
  weight: person.weight ?? 0,
  height: person.height ?? 0,
  emergencyContact: person.emergencyContact || '',
  primaryPhysician: person.primaryPhysician || '',
  allowEmergencyAccess: !!person.allowEmergencyAccess
});
export type ProfileValues = ReturnType<typeof toValues>;

/** What the user has touched. The roles count as one: two people could otherwise switch off one each. */
export function findChanges(values: ProfileValues, loaded: ProfileValues): Partial<ProfileValues> {
  const names = (Object.keys(values) as (keyof ProfileValues)[]).filter((name) => values[name] !== loaded[name]);
  if (names.includes('isSenior') || names.includes('isCaregiver')) names.push('isSenior', 'isCaregiver');
  return Object.fromEntries(names.map((name) => [name, values[name]]));
}

export const cardsOf = (person: Profile): Media[] => person.insuranceCardPhotos.filter((card) => card?.downloadUrl);

export interface ProfileEdit {
  changes: Partial<ProfileValues>;
  /** An uploaded photo, or the address of a ready-made one. */
  photo?: Media | string;
  addedCards: Media[];
  removedCards: Media[];
}

const presetPhoto = (downloadUrl: string, former: Media | null): Media => ({
  id: former?.id || crypto.randomUUID(),
  createdAt: former?.createdAt ?? new Date(),
  fileName: former?.fileName || 'preset-avatar',
  fileTypeCode: 'photo',
  fileExtension: former?.fileExtension || 'webp',
  fileSizeInBytes: 0,
  downloadUrl,
  sortOrderId: former?.sortOrderId ?? 0
});

/** The edit on top of the profile as it is stored now: what somebody else has changed meanwhile stays. */
export function toFields({ changes, photo, addedCards, removedCards }: ProfileEdit, stored: Profile): Partial<Profile> {
  const { birthday, ...values } = { ...toValues(stored), ...changes };
  const isKept = (card: Media) => ![...removedCards, ...addedCards].some(({ id }) => id === card.id);
  const cards = [...cardsOf(stored).filter(isKept), ...addedCards];
  return {
    ...values,
    ...((birthday || 'birthday' in changes) && { birthday: birthday ? new Date(`${birthday}T00:00:00Z`) : null }),
    insuranceCardPhotos: cards.map((card, sortOrderId) => ({ ...card, sortOrderId })),
    ...(photo && {
      photoMedia: typeof photo === 'string' ? presetPhoto(photo, stored.photoMedia) : photo,
      socialPhotoSource: null
    })
  };
}
