/*
 * Brings the user's own pictures into the store of custom wallpapers and takes them out again. A
 * picture comes from the device's file picker or the browser's, is turned into a data URL, and
 * must prove drawable before it is stored. Only then is its id written to the caller's `link`.
 * Failures of the whole path meet in one catch, which decides between silence, a toast and an
 * error dialog.
 */
import type { Writable } from 'svelte/store';
import { Essentials } from '#lib/app-template/plugins/essentials.ts';
import { errorReporter, getErrorMessage } from '#lib/multi/utils/clientError.ts';
import { blobToBase64 } from '#lib/multi/utils/image.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { preloadImage } from '#tv/pictures/preloadImage.ts';
import { customWallpapers } from '#tv/stores/wallpaper.ts';
import { showToast, visualKey } from '../../../components/texts.ts';

const clientError = errorReporter('src/routes/tv/options/visual-customization/components/rows/localImages');
const invalidFile = visualKey('wallpaper_error_invalid_file');
/**
 * Codes looked for inside an error's message, each with the text key of its toast.
 */
const refusals = {
  CUSTOM_WALLPAPER_LIMIT_REACHED: 'custom_wallpaper_error_storage_full',
  WALLPAPER_TOO_LARGE: 'custom_wallpaper_error_too_large'
};

/**
 * A complete data URL is kept, and `type` is then ignored. Otherwise all up to the first comma is
 * replaced by a new head; without a comma indexOf gives -1, so the slice starts at 0 and keeps the
 * whole text.
 */
export const normalizeImageData = (data: string, type: string) =>
  data.startsWith('data:') && data.includes(',') ? data : `data:${type};base64,${data.slice(data.indexOf(',') + 1)}`;

async function pickOnDevice(): Promise<string | undefined> {
  const { data, mimeType } = await Essentials.pickFile({ types: ['image/*'], readData: true });
  const type = mimeType || 'image/png';
  if (data && !type.startsWith('image/')) throw new Error(invalidFile);
  // Empty data is passed on as it is, and the caller stops there without a message.
  return data && normalizeImageData(data, type);
}

async function pickInBrowser(): Promise<string | undefined> {
  const chooser = Object.assign(document.createElement('input'), { type: 'file', accept: 'image/*' });
  await new Promise((resolve) => {
    // Without 'cancel' the promise would stay open for good once the user closes the chooser
    // without a file.
    for (const event of ['change', 'cancel']) chooser.addEventListener(event, resolve);
    chooser.click();
  });
  const file = chooser.files?.[0];
  if (file?.type.startsWith('image/')) return blobToBase64(file);
  // A wrong kind of file ends in a toast and an undefined result, so nothing is thrown and no
  // error dialog follows.
  if (file) await showToast(invalidFile);
}

/** Lets the user pick a picture, stores it anew or in place of `replacedId`, and makes it the chosen one. */
export async function handlePickCustomWallpaper(link: Writable<string>, replacedId?: string): Promise<void> {
  try {
    const data = await (isNative ? pickOnDevice() : pickInBrowser());
    if (!data) return;
    // A damaged file, or a kind that the web view can't draw, would make a black wallpaper.
    await preloadImage(data).catch(() => Promise.reject(new Error(invalidFile)));
    const list = await (replacedId ? customWallpapers.updateImage(replacedId, data) : customWallpapers.add(data));
    // A replaced picture keeps its id. For a new one this relies on `add` giving back a list with
    // the new picture first.
    link.set(replacedId ?? list![0]!.id);
    await showToast(visualKey(replacedId ? 'custom_wallpaper_toast_success' : 'wallpaper_toast_success'));
  } catch (error) {
    const message = getErrorMessage(error);
    // Closing the picker without a choice is no error. This check and the known refusals must come
    // before the report, which opens a dialog.
    if (message.includes('no_file_selected')) return;
    const [, refusal] = Object.entries(refusals).find(([code]) => message.includes(code)) ?? [];
    if (refusal) return showToast(visualKey(refusal));
    const command = replacedId ? 'REPLACE_CUSTOM_WALLPAPER' : 'PICK_CUSTOM_WALLPAPER';
    clientError(error, 'handlePickCustomWallpaper', command, { params: { id: replacedId }, showErrorDialog: true });
  }
}

export async function deleteCustomWallpaper(id: string): Promise<void> {
  // The toast waits for the removal; if that fails, the caller gets the error and no success is
  // shown.
  await customWallpapers.remove(id);
  await showToast(visualKey('custom_wallpaper_toast_delete_success'));
}
