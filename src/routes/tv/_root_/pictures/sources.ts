// The nine sources of pictures. Each finds one address, or nothing.
import { get } from 'svelte/store';
import * as env from '$app/env/public';
import { is2K, is4K, is8K } from '#lib/multi/stores/media.ts';
import { addressOf } from '#lib/multi/utils/build.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import type { BackgroundSource } from '../stores/dynamicWallpaper.ts';
import { customWallpapers } from '../stores/wallpaper.ts';
import { currentWeatherBackgroundQuery } from '../stores/weather.ts';
import { builtInAerials } from './aerials.ts';
import type { PictureStores } from './pictureStores.ts';
import { backgroundKey, isOwnPictureId, pickRandom } from './pictureValues.ts';

export interface Search {
  stores: PictureStores;
  /** Asks a service, in bounded time. The body is missing when it is no JSON. */
  request<Body>(address: string): Promise<{ ok: boolean; status: number; body?: Body }>;
  /** The weather search takes only addresses that end like a picture's. */
  isStrict?: boolean;
}
type Found = Promise<string | undefined>;

/** A source's own word on why it has nothing; the message is a string key. */
export class SourceError extends Error {}

const isHighResolution = () => get(is2K) || get(is4K) || get(is8K);
const imageHosts = env.PUBLIC_REDDIT_IMAGE_HOSTS.split(',').filter(Boolean);

async function pickPost({ request }: Search, path: string, hosts = imageHosts): Found {
  type Listing = { data?: { children?: { data?: { url?: string; is_video?: boolean } }[] } };
  const { ok, body } = await request<Listing>(addressOf(env.PUBLIC_REDDIT_URL) + path);
  const isPicture = (url: string) =>
    /\.(jpe?g|png|webp|avif)([?#].*)?$/i.test(url) || hosts.some((host) => url.includes(host));
  const posts = (ok && body?.data?.children) || [];
  return pickRandom(posts.flatMap(({ data }) => (data?.url && !data.is_video && isPicture(data.url) ? data.url : [])));
}

const fetchReddit = (search: Search, subreddit = get(search.stores.subreddit)) =>
  pickPost(search, `/r/${subreddit}/hot.json?limit=25`);

function fetchWeatherBackground(search: Search): Found {
  const query = encodeURIComponent(get(currentWeatherBackgroundQuery) || 'Clear Sky');
  const path = `/r/EarthPorn/search.json?q=${query}&restrict_sr=1&sort=hot&limit=10`;
  return pickPost(search, path, search.isStrict ? [] : imageHosts);
}

async function fetchBing(search: Search): Found {
  const { bingIndex } = search.stores;
  const index = pickRandom([0, 1, 2, 3, 4, 5, 6, 7].filter((one) => one !== get(bingIndex)))!;
  bingIndex.set(index);
  const origin = addressOf(env.PUBLIC_BING_URL);
  const answer = await search
    .request<{ images?: { urlbase?: string }[] }>(`${origin}/HPImageArchive.aspx?format=js&idx=${index}&n=1&mkt=en-US`)
    .catch(() => undefined); // Reported by the request.
  // The archive lets no page of another origin read it; only the native shell gets through.
  if (!answer?.body) return isNative ? undefined : fetchReddit(search, 'EarthPorn');
  const base = answer.body.images?.[0]?.urlbase;
  return base && `${origin}${base}${isHighResolution() ? '_UHD.jpg' : '_1920x1080.jpg'}`;
}

async function fetchNasa({ request }: Search): Found {
  type Day = { media_type?: string; url?: string; hdurl?: string };
  for (let attempt = 0; attempt < 4; attempt++) {
    const date = new Date();
    date.setDate(date.getDate() - Math.floor(Math.random() * 30));
    const query = new URLSearchParams({ api_key: env.PUBLIC_NASA_API_KEY, date: date.toISOString().slice(0, 10) });
    const { ok, status, body } = await request<Day | Day[]>(
      `${addressOf(env.PUBLIC_NASA_URL)}/planetary/apod?${query}`
    );
    if (status === 429) throw new SourceError(backgroundKey('error_nasa_rate_limit'));
    // The archive's day begins hours after Greenwich's, and it refuses a date that it doesn't hold yet.
    if (status === 400 || status === 404) continue;
    if (!ok) return;
    const day = Array.isArray(body) ? body[0] : body;
    if (day?.media_type === 'image') return (isHighResolution() && day.hdurl) || day.url || day.hdurl;
  }
}

const museum = () => `${addressOf(env.PUBLIC_MUSEUM_URL)}/public/collection/v1`;

async function fetchMetInventory({ request, stores }: Search): Promise<void> {
  const address = `${museum()}/search?departmentId=11&q=painting&hasImages=true`;
  const answer = await request<{ objectIDs?: number[] }>(address).catch(() => undefined); // The old list will do.
  const ids = answer?.body?.objectIDs;
  if (!Array.isArray(ids) || !ids.length) return;
  stores.artIds.set(ids);
  stores.artIdsTime.set(Date.now());
}

async function fetchFineArt(search: Search): Found {
  const { artIds, artIdsTime } = search.stores;
  if (!get(artIds).length || Date.now() - get(artIdsTime) > 24 * timeUnits.HOUR) await fetchMetInventory(search);
  for (let attempt = 0; attempt < 6 && get(artIds).length; attempt++) {
    const address = `${museum()}/objects/${encodeURIComponent(pickRandom(get(artIds))!)}`;
    const { ok, body } = await search.request<{ primaryImage?: string }>(address);
    if (ok && body?.primaryImage) return body.primaryImage;
  }
}

async function fetchAerial({ request }: Search): Found {
  const address = `${addressOf(env.PUBLIC_MEDIA_URL)}/appdata/com.drex.tv.shell/media/background/jsons/aerials.json`;
  type Groups = { assets?: { url: string }[] }[];
  const answer = await request<Groups>(address).catch(() => undefined); // The built-in list will do.
  const groups: Groups = answer?.ok && Array.isArray(answer.body) ? answer.body : builtInAerials;
  return pickRandom(groups.flatMap(({ assets }) => assets ?? []))?.url;
}

async function fetchGoogleEarth({ request }: Search): Found {
  const { ok, body } = await request<{ image?: string }[]>(addressOf(env.PUBLIC_EARTH_VIEW_LIST_URL));
  return ok && Array.isArray(body) ? pickRandom(body)?.image : undefined;
}

async function followLink({ stores }: Search): Found {
  await customWallpapers.loaded; // The first check after a start comes sooner.
  const link = get(stores.link).trim();
  return isOwnPictureId(link) ? get(customWallpapers).find(({ id }) => id === link)?.data : link;
}

function checkSubreddit({ subreddit }: PictureStores): string | undefined {
  if (!get(subreddit).trim()) return 'error_enter_subreddit';
  if (!/^\w+$/.test(get(subreddit))) return 'error_invalid_subreddit_format';
}

function checkLink(stores: PictureStores): string | undefined {
  const link = get(stores.link).trim();
  if (!link) return 'error_enter_image_link';
  if (!link.startsWith('http')) return;
  try {
    if (/^https?:$/.test(new URL(link).protocol)) return;
  } catch {
    // No address at all: the same message.
  }
  return 'error_invalid_custom_link';
}

export interface PictureSource {
  find(search: Search): Found;
  /** The text for when it finds nothing, and the command in a report of its failure. */
  error: string;
  command: string;
  /** What is wrong with the settings, as the name of a text. */
  check?(stores: PictureStores): string | undefined;
  /** The user names the picture: nothing replaces it by age. */
  isChosen?: boolean;
}

const chosen = {
  find: followLink,
  check: checkLink,
  error: 'error_image_load_failed',
  command: 'FETCH_WALLPAPER',
  isChosen: true
};

export const pictureSources: Record<BackgroundSource, PictureSource> = {
  'local-images': chosen,
  bing: { find: fetchBing, error: 'error_fetch_bing_failed', command: 'FETCH_BING' },
  nasa: { find: fetchNasa, error: 'error_fetch_nasa_failed', command: 'FETCH_NASA' },
  reddit: { find: fetchReddit, check: checkSubreddit, error: 'error_no_images_in_subreddit', command: 'FETCH_REDDIT' },
  'fine-art': { find: fetchFineArt, error: 'error_fetch_fine_art_failed', command: 'FETCH_FINE_ART' },
  aerial: { find: fetchAerial, error: 'error_fetch_aerial_failed', command: 'FETCH_AERIAL' },
  'dynamic-weather': {
    find: fetchWeatherBackground,
    error: 'error_no_images_found_for_weather',
    command: 'FETCH_WEATHER_BACKGROUND'
  },
  'google-earth': { find: fetchGoogleEarth, error: 'error_fetch_google_earth_failed', command: 'FETCH_GOOGLE_EARTH' },
  custom: chosen
};
