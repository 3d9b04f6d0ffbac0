import * as env from '$app/env/public';

/** Resolves a configured address; an empty or relative one lies on the page's own origin. */
export function addressOf(configured: string): string {
  if (/^https?:/.test(configured)) return configured.replace(/\/$/, '');
  return typeof location === 'undefined' ? configured : location.origin + configured;
}

export const apiUrl = addressOf(env.PUBLIC_API_URL);
/** The service of languages, texts, lists and password recovery. */
export const languageApiUrl = addressOf(env.PUBLIC_LAG_API_URL);

const flavor = env.PUBLIC_EXPORT_VIEW_LEVEL;
export const isToviraFlavor = flavor === 'tovira' || flavor === 'tovira-node';
/** @public The maker's other products, which share this library. */
export const isDrexFlavor = flavor === 'drex',
  isVellFlavor = flavor === 'vell',
  isWrelFlavor = flavor === 'wrel';
/** @public @alias */
export const isLauncherFlavor = isDrexFlavor;
/** @public A product takes its languages, texts and lists from the language service. */
export const usesMultiConfig = isToviraFlavor || isDrexFlavor || isVellFlavor || isWrelFlavor;
/** The first word of this product's own string keys; the service is asked for keys that begin with it. */
export const flavorKeyNamespace = isToviraFlavor ? 'TOVIRA.' : 'SHARED.';
/** Words that string keys of this system begin with. */
export const stringKeyNamespaces = ['SHARED.', 'TOVIRA.'] as const;

export const isGooglePlayBuild = env.PUBLIC_EXPORT_SENSITIVITY.includes('googleplay');
export const isSideloadBuild = env.PUBLIC_EXPORT_SENSITIVITY.includes('sideload');
/** Downloading and installing app packages, and the permissions that go with it. */
export const isInstallerEnabled = isToviraFlavor && isSideloadBuild;
