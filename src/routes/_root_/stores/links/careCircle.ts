import { PUBLIC_PICTURE_URL } from '$app/env/public';
import { addressOf } from '#lib/multi/utils/build.ts';
import type { AccessLevelCode, Media, Profile, ProfileLink } from '../records/types.ts';

const picture = (path: string) => addressOf(PUBLIC_PICTURE_URL) + path;

export const defaultCaregiverAvatarUrl = picture('/images/avatars/default-caregiver.png');
export const defaultSeniorAvatarUrl = picture('/images/avatars/default-senior.png');
export const defaultBothAvatarUrl = picture('/images/avatars/default-both.png');

const relationship = (label: string, value: string) => ({
  label,
  value,
  icon: picture(`/vectors/icons/relationship/${value}.svg`)
});

/** How a caregiver can be related to a senior, in the order in which the choices are shown. */
export const relationshipGroups = [
  {
    groupLabel: 'Immediate Family',
    groupIconClass: 'tovira-icon-immediate-family',
    options: [
      relationship('Daughter', 'daughter'),
      relationship('Son', 'son'),
      relationship('Spouse / Partner', 'spouse-partner')
    ]
  },
  {
    groupLabel: 'Extended Family',
    groupIconClass: 'tovira-icon-extended-family',
    options: [relationship('Other Relative', 'other-relative')]
  },
  {
    groupLabel: 'Healthcare Professionals',
    groupIconClass: 'tovira-icon-healthcare-professionals',
    options: [relationship('Nurse / Care Worker', 'nurse-care-worker'), relationship('Doctor', 'doctor')]
  },
  {
    groupLabel: 'Social Circle',
    groupIconClass: 'tovira-icon-social-circle',
    options: [relationship('Friend / Neighbor', 'friend-neighbor')]
  }
];

const relationships = relationshipGroups.flatMap((group) => group.options);

export function getRelationshipLabel(value: string): string {
  return relationships.find((option) => option.value === value)?.label ?? value;
}

export function getRelationshipIcon(value: string): string {
  return relationships.find((option) => option.value === value)?.icon ?? '';
}

export interface AccessPreset {
  code: AccessLevelCode;
  emoji: string;
  icon?: string;
  label: string;
  description: string;
  badge: string;
  badgeClass: string;
  badgeTextClass: string;
}

/** The access levels a senior can give, from the most to the least, then the one made by hand. */
export const accessPresets: AccessPreset[] = [
  {
    code: 'full-account-manager',
    emoji: '',
    icon: '/vectors/icons/full-account-manager.svg',
    label: 'Full Account Manager',
    description: 'Total remote control. Can manage all settings, contacts, and schedules exactly like you.',
    badge: 'REMOTE CONTROL',
    badgeClass: 'bg-blue-700',
    badgeTextClass: 'text-blue-50'
  },
  {
    code: 'care-manager',
    emoji: '🩺',
    label: 'Care Manager',
    description: 'Can manage medications, edit schedules, log vitals,  full alerts.',
    badge: 'FULL ACCESS',
    badgeClass: 'bg-green-100',
    badgeTextClass: 'text-green-800'
  },
  {
    code: 'family-monitor',
    emoji: '🏠',
    label: 'Family Monitor',
    description: 'View schedule, help with intake, no editing, get alerts.',
    badge: 'VIEW ONLY',
    badgeClass: 'bg-yellow-300',
    badgeTextClass: 'text-yellow-900'
  },
  {
    code: 'emergency-contact',
    emoji: '🚨',
    label: 'Emergency Contact',
    description: 'SOS alerts & critical events only.',
    badge: 'SOS ALERTS',
    badgeClass: 'bg-red-700',
    badgeTextClass: 'text-red-50'
  },
  {
    code: 'custom',
    emoji: '⚙️',
    label: 'Custom Access',
    description: 'Manually select specific permissions and notification settings.',
    badge: 'CUSTOM',
    badgeClass: 'bg-gray-200',
    badgeTextClass: 'text-gray-800'
  }
];

/** Whether the level of a link lets its caregiver work in the senior's profile, as long as nobody pauses the link. */
export function canManageProfile({ accessLevelCode, customPermissions }: Partial<ProfileLink>): boolean {
  if (accessLevelCode === 'custom') return customPermissions?.fullProfileManagement === true;
  return accessLevelCode === 'full-account-manager' || accessLevelCode === 'care-manager';
}

export const isLinkDisabled = (link: ProfileLink): boolean => !!(link.isDisabledBySenior || link.isDisabledByCaregiver);

/** What a caregiver calls the senior of a link. */
export const seniorNameOf = (link: ProfileLink): string => link.seniorTitle || link.resolvedNickname;

/** The caregiver of a link on the senior's pages. That can be the user, who manages the senior or is both. */
export function caregiverOf(link: ProfileLink, own: Profile | null): { name: string; photoUrl?: string | null } {
  if (link.caregiverProfileId !== own?.id) return { name: link.resolvedNickname, photoUrl: link.resolvedPhotoUrl };
  return { name: own.nickname || 'Your Account', photoUrl: own.photoMedia?.downloadUrl };
}

function chosenPicture(photos: Media[] | undefined, chosenId: string | null | undefined, fallback?: string | null) {
  if (!photos?.length) return fallback || null;
  return (photos.find((photo) => photo.id === chosenId) ?? photos[0]!).downloadUrl || null;
}

/** The caregiver of a link as the senior pictures them, else the caregiver's own photo. */
export function caregiverPictureUrl(link: Partial<ProfileLink>, profilePhotoUrl?: string | null): string | null {
  return chosenPicture(link.photos, link.defaultPhotoId, profilePhotoUrl);
}

/** The senior of a link as the caregiver pictures them, else the senior's own photo. */
export function seniorPictureUrl(link: Partial<ProfileLink>, profilePhotoUrl?: string | null): string | null {
  return chosenPicture(link.seniorPhotos, link.seniorDefaultPhotoId, profilePhotoUrl);
}
