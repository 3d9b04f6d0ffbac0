import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isVideoLink } from '../stores/wallpaper.ts';
import { backgroundKey } from './pictureValues.ts';

const timeLimit = 60 * timeUnits.SECOND;

/** Ends when a picture, or a film's first frame, can be shown; fails when it can't, or not within a minute. */
export function preloadImage(address: string, signal?: AbortSignal): Promise<void> {
  const video = isVideoLink(address) ? document.createElement('video') : undefined;
  const element = video ?? new Image();
  const listeners = new AbortController();
  let timer: ReturnType<typeof setTimeout>;

  return new Promise<void>((resolve, reject) => {
    const fail = () => reject(new Error(backgroundKey('error_image_load_failed')));
    function handleError(): void {
      // A TV may have one decoder only, busy with the film on screen. A film that isn't there would show as black.
      if (video?.error && video.error.code === video.error.MEDIA_ERR_DECODE) {
        console.warn('Video preload reported error, but proceeding:', address);
      } else if (/^(file|content):/.test(address)) {
        console.warn('Local file preload failed, likely due to security restrictions. Proceeding anyway.');
      } else return fail();
      resolve();
    }
    timer = setTimeout(fail, timeLimit);
    signal?.addEventListener('abort', fail, { signal: listeners.signal });
    element.addEventListener(video ? 'loadeddata' : 'load', () => resolve(), { signal: listeners.signal });
    element.addEventListener('error', handleError, { signal: listeners.signal });
    if (video) Object.assign(video, { muted: true, playsInline: true, preload: 'auto' });
    element.src = address;
  }).finally(() => {
    clearTimeout(timer);
    listeners.abort();
    // Gives the connection and the decoder back. Chromium never frees an image whose attribute was removed instead.
    element.src = '';
    video?.load();
  });
}
