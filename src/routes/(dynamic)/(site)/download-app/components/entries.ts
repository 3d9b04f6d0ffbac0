import { paths } from '#navigation/paths.ts';
import { storeAddresses } from '../../components/storeAddresses.ts';

export interface StoreEntry {
  pre: string;
  name: string;
  sub: string;
  href: string;
  /** The classes of the tile's ground, and of the store's mark in it. */
  iconBg: string;
  iconSvg: string;
  badge?: { label: string; colors: string };
  disabled?: boolean;
}

export const recommended = { label: 'Recommended', colors: 'bg-green-500 text-white' };

export const DOWNLOAD_STORE_ENTRIES: StoreEntry[] = [
  {
    pre: 'Download on the',
    name: 'App Store',
    sub: 'iPhone & iPad · iOS 14+',
    href: storeAddresses.appStore,
    iconBg: 'before:bg-art-c',
    iconSvg: 'icon-apple-logo-fill',
    badge: recommended,
    disabled: true
  },
  {
    pre: 'Get it on',
    name: 'Google Play',
    sub: 'Android 8.0+',
    href: storeAddresses.googlePlay,
    iconBg: 'before:bg-art-b',
    iconSvg: 'icon-google-play-logo-fill',
    badge: recommended
  },
  {
    pre: 'Available on',
    name: 'Amazon Store',
    sub: 'Fire & Kindle tablets',
    href: storeAddresses.amazon,
    iconBg: 'before:bg-art-c',
    iconSvg: 'icon-amazon-logo-fill',
    badge: { label: 'Free', colors: 'bg-yellow-200 text-yellow-900' },
    disabled: true
  },
  {
    pre: 'Direct install',
    name: 'APK Download',
    sub: 'Android sideload',
    href: storeAddresses.apk,
    iconBg: 'before:bg-art-a',
    iconSvg: 'icon-android-logo-fill',
    badge: { label: 'Direct', colors: 'bg-orange-200 text-orange-800' }
  },
  {
    pre: 'Available on',
    name: 'AppGallery',
    sub: 'Huawei devices',
    href: storeAddresses.appGallery,
    iconBg: 'before:bg-art-c',
    iconSvg: 'icon-handbag-simple-fill',
    disabled: true
  },
  {
    pre: 'Use in browser',
    name: 'Web App',
    sub: 'No install needed',
    href: paths.members,
    iconBg: 'before:bg-art-c',
    iconSvg: 'icon-browser-fill'
  }
];

export const isAvailable = ({ href, disabled }: StoreEntry) => !!href && !disabled;

export const DOWNLOAD_FEATURE_CHIPS = [
  { label: 'TV pill reminders', dotClass: 'bg-orange-400' },
  { label: 'Morning check-ins', dotClass: 'bg-green-400' },
  { label: 'Vitals tracking', dotClass: 'bg-purple-400' },
  { label: 'Caregiver alerts', dotClass: 'bg-orange-400' },
  { label: 'Doctor PDF reports', dotClass: 'bg-green-400' },
  { label: 'SOS remote button', dotClass: 'bg-purple-400' },
  { label: 'Up to 6 seniors / TV', dotClass: 'bg-orange-400' }
];
