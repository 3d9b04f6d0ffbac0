// The picture services, each with the entries that a caller has to pass over.
import type { Service } from './service.ts';

const numbers = Array.from({ length: 12 }, (_, index) => index + 1);
const file = ({ origin }: URL, name: string) => `${origin}/outside/files/${name}`;
const lastOf = ({ pathname }: URL) => Number(pathname.split('/').at(-1));

function listPosts(url: URL) {
  const subject = encodeURIComponent(url.searchParams.get('q') ?? url.pathname.split('/').at(-2)!);
  const posts = [
    { url: file(url, 'reddit/clip.mp4'), is_video: true },
    { url: `${url.origin}/outside/reddit/comments/1/`, is_video: false },
    ...numbers.map((number) => ({ url: file(url, `reddit/${subject}-${number}.jpg`), is_video: false }))
  ];
  return { data: { children: posts.slice(0, Number(url.searchParams.get('limit'))).map((data) => ({ data })) } };
}

function describeDay(url: URL) {
  const date = encodeURIComponent(url.searchParams.get('date') ?? '');
  if (date.endsWith('-13')) return { media_type: 'video', url: file(url, 'nasa/film.mp4') };
  return { media_type: 'image', url: file(url, `nasa/${date}_hd.jpg`), hdurl: file(url, `nasa/${date}_4k.jpg`) };
}

const listFlights = (url: URL) =>
  ['Lake', 'Shore'].map((place) => ({
    id: place,
    assets: ['day', 'night'].map((timeOfDay) => ({
      id: `${place}-${timeOfDay}`,
      url: file(url, `aerial/${place}-${timeOfDay}.webm`),
      accessibilityLabel: place,
      type: 'video',
      timeOfDay
    }))
  }));

export const pictureServices: Service[] = [
  [/^\/reddit\/r\/\w+\/(hot|search)\.json$/, listPosts],
  [
    /^\/bing\/HPImageArchive\.aspx$/,
    (url) => ({ images: [{ urlbase: `/th/day-${Number(url.searchParams.get('idx'))}` }] })
  ],
  [/^\/nasa\/planetary\/apod$/, describeDay],
  [/^\/museum\/public\/collection\/v1\/search$/, () => ({ objectIDs: numbers })],
  [
    /^\/museum\/public\/collection\/v1\/objects\/\d+$/,
    (url) => ({ primaryImage: lastOf(url) === 7 ? '' : file(url, `museum/${lastOf(url)}.jpg`) })
  ],
  [/^\/media\/.*\/aerials\.json$/, listFlights],
  [/^\/earth\/list\.json$/, (url) => numbers.map((number) => ({ image: file(url, `earth/${number}.jpg`) }))]
];
