import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { callCloudFunction } from '../services/backend.ts';
import { uploadFile } from '../services/files.ts';
import { inTime } from '../services/inTime.ts';
import type { Identity } from '../services/identityService.ts';
import type { Media, Profile } from '../records/types.ts';

/*
 * A profile photo that comes from Google or Facebook is stored like an uploaded one, because those addresses expire. A
 * photo is an extra: whatever fails ends in no photo.
 */

const clientError = errorReporter('_root_/stores/profile');

const isFrom = (address: string | null | undefined, ...hosts: string[]) => {
  try {
    const { hostname } = new URL(address ?? '');
    return hosts.some((host) => hostname === host || hostname.endsWith(`.${host}`));
  } catch {
    return false; // No address.
  }
};
const isGooglePhoto = (address: string | null | undefined) => isFrom(address, 'googleusercontent.com');
const isFacebookPhoto = (address: string | null | undefined) => isFrom(address, 'graph.facebook.com', 'fbsbx.com');

/** "google", "facebook", "phone" or "email". */
export function getProvider(identity: Pick<Identity, 'providerData'>): string {
  const id = identity.providerData[0]?.providerId ?? 'email';
  return id.replace('.com', '').replace('password', 'email');
}

/** Google's addresses name the size that they answer with. */
export function askForLargePhoto(address: string): string {
  if (!isGooglePhoto(address)) return address;
  return address.replace(/=s\d+-c/, '=s512-c').replace(/\/s\d+-c\//, '/s512-c/');
}

async function fetchPhoto(address: string, signal: AbortSignal): Promise<Response | null> {
  for (const candidate of new Set([askForLargePhoto(address), address])) {
    const response = await fetch(candidate, { signal }).catch(() => null);
    if (response?.ok) return response;
  }
  return null;
}

/** A sign-in waits for this, so after ten seconds it goes on without. */
export function uploadOAuthPhoto(address: string): Promise<Media | null> {
  return inTime((signal) => copyPhoto(address, signal)).catch(() => null);
}

async function copyPhoto(address: string, signal: AbortSignal): Promise<Media | null> {
  try {
    const response = await fetchPhoto(address, signal);
    if (response) {
      const picture = await response.blob();
      const type = picture.type || 'image/jpeg';
      const file = new File([picture], `oauth-photo.${type.split('/')[1] || 'jpg'}`, { type });
      const media = await uploadFile(file).catch(() => null);
      if (media) return media;
    }
  } catch (error) {
    console.warn('[_root_/stores/profile] OAuth photo upload failed (non-blocking):', error);
    clientError(error, 'uploadOAuthPhoto');
    return null;
  }
  return signal.aborted ? null : uploadOAuthPhotoViaCloudFunction(address);
}

/** The backend may fetch what the browser may not. */
export async function uploadOAuthPhotoViaCloudFunction(address: string): Promise<Media | null> {
  try {
    const request = { oauthPhotoUrl: address };
    return (await callCloudFunction<{ media?: Media }>('downloadSocialPhoto', request))?.media ?? null;
  } catch (error) {
    console.warn('[_root_/stores/profile] Cloud Function fallback failed (non-blocking):', error);
    clientError(error, 'uploadOAuthPhotoViaCloudFunction');
    return null;
  }
}

/** The address of the person's photo. The provider's follows a change there; the identity keeps the first one. */
export function findPhotoAddress(identity: Pick<Identity, 'photoURL' | 'providerData'>): string | null {
  return identity.providerData[0]?.photoURL || identity.photoURL || null;
}

type PhotoFields = Partial<Pick<Profile, 'photoMedia' | 'socialPhotoUrl' | 'socialPhotoSource'>>;

/** What brings the photo of an existing profile up to date at sign-in. */
export async function findPhotoUpdates(identity: Identity, stored: Partial<Profile>): Promise<PhotoFields> {
  const updates: PhotoFields = {};
  const address = findPhotoAddress(identity);
  const photo = stored.photoMedia?.downloadUrl;
  if (isGooglePhoto(photo)) {
    // Stored by an early version as it came from Google; it would stop showing one day.
    const media = identity.photoURL && (await uploadOAuthPhoto(identity.photoURL));
    if (media) updates.photoMedia = media;
  } else if (stored.socialPhotoSource && address && address !== stored.socialPhotoUrl) {
    const media = await uploadOAuthPhoto(address);
    if (media) Object.assign(updates, { photoMedia: media, socialPhotoUrl: address });
  }
  if (stored.socialPhotoSource && !stored.socialPhotoUrl && address) updates.socialPhotoUrl = address;

  const provider = stored.registrationProvider;
  const isUnmarked = stored.socialPhotoSource === undefined && photo && !isGooglePhoto(photo);
  if (isUnmarked && address && (provider === 'google' || provider === 'facebook')) {
    Object.assign(updates, { socialPhotoSource: provider, socialPhotoUrl: address });
  }
  return updates;
}

/** The same while the app runs: only a photo that still comes from the provider follows it. */
export async function findChangedPhoto(identity: Identity, stored: Partial<Profile>): Promise<PhotoFields | null> {
  const photo = stored.photoMedia?.downloadUrl;
  const isForeign = isGooglePhoto(photo) || isFacebookPhoto(photo);
  const candidate = findPhotoAddress(identity);
  let address: string | null = null;
  if (isForeign && identity.photoURL) address = identity.photoURL;
  else if (stored.socialPhotoSource && candidate !== stored.socialPhotoUrl) address = candidate;
  const media = address && (await uploadOAuthPhoto(address));
  return media ? { photoMedia: media, socialPhotoUrl: address } : null;
}
