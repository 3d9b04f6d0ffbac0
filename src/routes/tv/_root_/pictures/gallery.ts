import { derived } from 'svelte/store';
import { PUBLIC_MEDIA_URL } from '$app/env/public';
import { is2K, is4K, is8K, isFHD, isHD, isSD } from '#lib/multi/stores/media.ts';
import type { ListRecord } from '#lib/multi/texts/records.ts';
import { addressOf } from '#lib/multi/utils/build.ts';

const sizeClasses = ['8k', '4k', '2k', 'fhd', 'hd', 'sd'];

export const screenClass = derived(
  [is8K, is4K, is2K, isFHD, isHD, isSD],
  (flags) => sizeClasses[flags.indexOf(true)] ?? 'fhd'
);

/** The address of the size that suits best, among those that `tag` lists; for a preview that is the smallest. */
export function resolveWallpaperUrl(pattern: string, tag: string, isPreview: boolean, screen: string): string {
  if (!/^(http|\/)/.test(pattern) || !tag) return pattern;
  const listed = tag.split(',').map((word) => word.trim().toLowerCase());
  const wanted = isPreview ? sizeClasses.toReversed() : [screen, '4k', 'fhd', '2k', '8k', 'hd', 'sd'];
  return pattern.replace('base', wanted.find((size) => listed.includes(size)) ?? (listed[0] || 'fhd'));
}

export interface GalleryItem {
  id: string;
  name: string;
  previewUrl: string;
  imageUrl: string;
  badge?: string;
}

/** The built-in list knows no host. Only the first picture, under /images/, comes with the app. */
const withHost = (address: string) =>
  address.startsWith('/appdata/') ? addressOf(PUBLIC_MEDIA_URL) + address : address;

export function toGalleryItem({ id, body, iconCode, tag }: ListRecord, screen: string): GalleryItem {
  const pattern = (iconCode ?? '').replace('drextvshell', 'drex');
  const sizes = (tag ?? '').replaceAll('@', '').replaceAll(',,', ',');
  return {
    id: String(id),
    name: body,
    previewUrl: withHost(resolveWallpaperUrl(pattern, sizes, true, screen)),
    imageUrl: withHost(resolveWallpaperUrl(pattern, sizes, false, screen)),
    badge: ['8K', '4K'].find((size) => tag?.toUpperCase().includes(`@${size}`))
  };
}
