import { derived, get, writable } from 'svelte/store';
import { Essentials } from '#lib/app-template/plugins/essentials.ts';
import { listenToPlugin } from '#lib/app-template/plugins/listenToPlugin.ts';
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { inTime } from '#stores/services/inTime.ts';
import type { GalleryItem } from '#tv/pictures/gallery.ts';
import { preloadImage } from '#tv/pictures/preloadImage.ts';
import { currentWallpaper } from '#tv/stores/wallpaper.ts';
import { showToast, visualKey } from '../../../components/texts.ts';

const clientError = errorReporter('src/routes/tv/options/visual-customization/background/components/selectWallpaper');

/** The picture that is being fetched; no other can be chosen meanwhile. */
export const selection = writable<{ id: string; progress: number } | null>(null);

const lastDownload = persistedSyncStore('stores.wallpaper.lastDownload', { address: '', length: 0 });

/** A downloaded wallpaper is data, and no longer says where it came from. */
export const chosenAddress = derived([currentWallpaper, lastDownload], ([value, { address, length }]) =>
  value.startsWith('data:') && value.length === length ? address : value
);

/** Keeps the picture on the device, for starts without a network. */
async function download({ id, imageUrl: url }: GalleryItem): Promise<void> {
  let stopListening = () => {};
  const { path, base64 } = await inTime((_signal, noteProgress) => {
    stopListening = listenToPlugin(Essentials, 'downloadProgress', ({ progress }) => {
      noteProgress();
      selection.set({ id, progress: Math.round(progress) });
    });
    return Essentials.downloadFile({ url, fileName: 'wallpaper_temp.webp', useCache: true, returnBase64: true });
  }, 60).finally(() => stopListening());
  try {
    if (!path || !base64) throw new Error(visualKey('error_download_failed'));
    // An error page is downloaded as readily as a picture.
    await preloadImage(base64);
    if (get(currentWallpaper) !== url) return; // A colour was chosen meanwhile.
    lastDownload.set({ address: url, length: base64.length });
    await currentWallpaper.set(base64);
  } finally {
    if (path) Essentials.deleteFile({ uri: path }).catch(() => {}); // The next download overwrites it.
  }
}

export async function handleSelectWallpaper(item: GalleryItem): Promise<void> {
  if (get(selection)) return;
  selection.set({ id: item.id, progress: 0 });
  try {
    await delay(300); // Further presses of the same moment choose nothing anew.
    await currentWallpaper.set(item.imageUrl);
    if (isNative && item.imageUrl.startsWith('http')) await download(item);
    await showToast(visualKey('wallpaper_toast_success'));
  } catch (error) {
    clientError(error, 'handleSelectWallpaper', 'DOWNLOAD_CLOUD_WALLPAPER', {
      params: { wallpaperId: item.id },
      showErrorDialog: true
    });
  } finally {
    selection.set(null);
  }
}
