import type { RoutineTypeCode, VitalType } from '#stores/records/types.ts';

/** Every address of the app is built here. A query is added with `withQuery`. */
export const paths = {
  start: '/',
  downloadApp: '/download-app/',
  contact: '/contact/',
  // These have no page, and lead to the start.
  about: '/about',
  help: '/help',
  terms: '/terms',
  privacy: '/privacy',
  cookies: '/cookies',

  members: '/members/',
  login: '/members/login/',
  loginEmail: '/members/login/email/',
  loginPhone: '/members/login/phone/',
  forgotPassword: '/members/login/password-recovery/forgot-password/',
  newPassword: '/members/login/password-recovery/new-password/',
  register: '/members/register/',
  registerEmail: '/members/register/email/',
  registerPhone: '/members/register/phone/',
  roleSelection: '/members/role-selection/',

  dashboard: '/app/dashboard/',

  settings: '/app/settings/',
  editProfile: '/app/settings/profile/edit/',
  notificationSettings: '/app/settings/notification-settings/',
  reminderPreferences: '/app/settings/reminder-preferences/',
  appearance: '/app/settings/appearance/',
  privacySecurity: '/app/settings/privacy-security/',
  changePassword: '/app/settings/privacy-security/change-password/',
  aboutUs: '/app/settings/about-us/',
  connectedDevices: '/app/settings/connected-devices/',
  deviceList: '/app/settings/connected-devices/list/',
  addNewDevice: '/app/settings/connected-devices/add-new-device/',
  editDevice: '/app/settings/connected-devices/edit-device/',

  routines: '/app/senior/routine/',
  vitals: '/app/senior/vitals/',
  care: '/app/senior/care/',
  addNewCaregiver: '/app/senior/care/add-new-caregiver/',
  selectPermission: '/app/senior/care/add-new-caregiver/select-permission/',
  connectCaregiver: '/app/senior/care/add-new-caregiver/connect/',
  editCaregiver: '/app/senior/care/edit-caregiver/',
  seniorEditMyProfileLink: '/app/senior/care/edit-my-profile-link/',

  activity: '/app/caregiver/activity/',
  notes: '/app/caregiver/notes/',
  reports: '/app/caregiver/reports/',
  addNewSenior: '/app/caregiver/add-new-senior/',
  seniorAdditionalInfo: '/app/caregiver/add-new-senior/additional-info/',
  editLink: '/app/caregiver/edit-link/',
  caregiverEditMyProfileLink: '/app/caregiver/edit-my-profile-link/',

  tv: '/tv/',
  tvLinkAccount: '/tv/link-account/',
  tvSenior: '/tv/senior/',
  tvDashboard: '/tv/senior/dashboard/',
  tvOptions: '/tv/options/',
  tvOptionsGeneral: '/tv/options/general/',
  tvOptionsVisual: '/tv/options/visual-customization/',
  tvOptionsBackground: '/tv/options/visual-customization/background/',
  tvOptionsTopBar: '/tv/options/visual-customization/top-bar-layout/',
  tvOptionsInputs: '/tv/options/visual-customization/top-bar-layout/edit-input-sources/',
  tvOptionsScreensaver: '/tv/options/visual-customization/screensaver/',
  tvOptionsCustomize: '/tv/options/visual-customization/screensaver/customize/',
  tvOptionsAbout: '/tv/options/about/',
  tvOptionsFaq: '/tv/options/faq/',
  tvOptionsFaqHowTo: '/tv/options/faq/how-to/',
  tvOptionsFaqHome: '/tv/options/faq/home/'
} as const;

/** The ways through the landing page, for the bars of other pages. */
export const landingLinks = [
  { text: 'Home', href: paths.start },
  { text: 'How It Works', href: `${paths.start}#how-s` },
  { text: 'Features', href: `${paths.start}#feat-s` },
  { text: 'FAQ', href: `${paths.start}#faq-s` }
];

export const vitalPath = (kind: VitalType) => `${paths.vitals}${kind}/`;
export const vitalMoreStatsPath = (kind: VitalType) => `${paths.vitals}${kind}/more-stats/`;
export const addRoutinePath = (kind: RoutineTypeCode) => `${paths.routines}add/${kind}/`;
export const editRoutinePath = (kind: RoutineTypeCode) => `${paths.routines}edit/${kind}/edit/`;
export const routineHistoryPath = (kind: RoutineTypeCode) => `${paths.routines}edit/${kind}/history/`;
/** On the maker's web site. */
export const launcherPath = (region: string) => `/${region}/drex-tv-shell/`;
export const tvDashboardPath = (id: string) => `${paths.tvDashboard}?${new URLSearchParams({ id })}`;

/** Adds what is not empty, in the order given. */
export function withQuery(path: string, query: Record<string, string | null | undefined>): string {
  const filled = Object.entries(query).filter((entry): entry is [string, string] => !!entry[1]);
  return filled.length ? `${path}?${new URLSearchParams(filled)}` : path;
}

/** Whether a page makes sense for who is signed in, or for who is not. */
export function isPageFor(who: 'member' | 'visitor', path: string): boolean {
  if (who === 'visitor') return !path.startsWith('/app/') && path !== paths.roleSelection;
  return path !== paths.start && !path.startsWith(paths.members);
}
