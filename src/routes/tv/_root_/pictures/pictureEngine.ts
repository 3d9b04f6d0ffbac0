// Asks the chosen source for a picture, loads it, and only then writes the link: a failure leaves the old picture.
import { get } from 'svelte/store';
import { showConfirmation } from '#lib/app-template/utils/toast.ts';
import { getStringBody } from '#lib/multi/stores/string.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { inTime } from '#stores/services/inTime.ts';
import { getIntervalMs } from './intervals.ts';
import type { PictureStores } from './pictureStores.ts';
import { backgroundKey } from './pictureValues.ts';
import { preloadImage } from './preloadImage.ts';
import { pictureSources, SourceError } from './sources.ts';

const clientError = errorReporter('src/routes/tv/_root_/pictures/pictureEngine');
const requestSeconds = 30;

/** The limit covers the body too: an answer may begin and never end. */
function fetchWithTimeout<Body>(address: string, signal: AbortSignal) {
  return inTime(async (givingUp) => {
    signal.throwIfAborted();
    const request = new AbortController();
    for (const one of [signal, givingUp]) one.addEventListener('abort', () => request.abort());
    const response = await fetch(address, { signal: request.signal });
    const body: Body | undefined = await response.json().catch(() => undefined); // Each source knows what that means.
    request.signal.throwIfAborted();
    return { ok: response.ok, status: response.status, body };
  }, requestSeconds);
}

interface Options {
  /** For reports. */
  command: string;
  /** Failed requests aren't reported, only the fetch as a whole. */
  isQuiet?: boolean;
  isStrict?: boolean;
  hasToasts?: boolean;
  /** Gets every picture that has loaded. */
  onpicture?(address: string): void;
}

export function createPictureEngine(stores: PictureStores, options: Options) {
  const { command, isQuiet, isStrict, hasToasts = true, onpicture } = options;
  let running: AbortController | undefined;
  /** On the page's own clock: a TV's date can leap. */
  let failedAt = -Infinity;

  function abort(): void {
    running?.abort();
    running = undefined;
    stores.isLoading.set(false);
  }

  async function findAddress(signal: AbortSignal): Promise<string> {
    const source = pictureSources[get(stores.source)];
    if (!source) throw new SourceError(backgroundKey('error_no_image_source'));
    const report = (error: unknown, params = {}) => {
      if (!isQuiet && !signal.aborted) clientError(error, 'findAddress', source.command, { params });
    };
    const request = <Body>(address: string) =>
      fetchWithTimeout<Body>(address, signal).catch((error) => {
        report(error, { url: address.split('?')[0] }); // The query may hold a service key.
        throw new SourceError(backgroundKey(source.error));
      });
    const address = await source.find({ stores, request, isStrict }).catch((error) => {
      if (error instanceof SourceError) throw error;
      report(error); // An answer of another shape.
    });
    if (typeof address !== 'string' || !address) throw new SourceError(backgroundKey(source.error));
    return address;
  }

  function noteFailure(): void {
    failedAt = performance.now();
    stores.status.set('error');
  }

  /** One at a time. Only a fetch that the user asked for tells of its failure. */
  async function fetchWallpaper(isForced = false): Promise<void> {
    const tell = (text: string) => void (isForced && hasToasts && showConfirmation(text).catch(console.warn));
    const source = pictureSources[get(stores.source)];
    if (!navigator.onLine && get(stores.source) !== 'local-images') {
      return tell(getStringBody(backgroundKey('error_no_internet')));
    }
    if (running) return;
    const problem = source?.check?.(stores);
    if (problem) {
      noteFailure();
      return tell(getStringBody(backgroundKey(problem)));
    }

    const { signal } = (running = new AbortController());
    stores.isLoading.set(true);
    try {
      const address = await findAddress(signal);
      signal.throwIfAborted();
      await preloadImage(address, signal);
      signal.throwIfAborted();
      onpicture?.(address);
      // What the user named stands there already, and may have been typed on meanwhile.
      if (!source?.isChosen) stores.link.set(address);
      stores.refreshTime.set(Date.now());
      stores.status.set('success');
    } catch (error) {
      if (signal.aborted) return;
      noteFailure();
      tell(clientError(error, 'fetchWallpaper', command, { params: { source: get(stores.source) } }).message);
    } finally {
      if (running?.signal === signal) abort();
    }
  }

  return {
    fetchWallpaper,
    abort,
    /** After a failure the next picture is fetched when it would have changed anyway, so that no host is pestered. */
    mayRefresh: () =>
      get(stores.status) !== 'error' || performance.now() - failedAt >= getIntervalMs(get(stores.interval)),
    isDue: () => !get(stores.link) || Date.now() - get(stores.refreshTime) >= getIntervalMs(get(stores.interval)),
    /** Forgets what the previous source did, and what it is still doing. */
    leaveSource(): void {
      abort();
      if (get(stores.status) === 'error') stores.status.set('idle');
    }
  };
}
