import { PUBLIC_AERIAL_FILMS_URL } from '$app/env/public';
import { addressOf } from '#lib/multi/utils/build.ts';

/** Places, and how many films there are of each. */
const films = {
  Greenland: 4,
  'Hong Kong': 5,
  London: 5,
  'New York': 6,
  'San Francisco': 6,
  Hawaii: 6,
  Dubai: 5,
  China: 4,
  Iceland: 4,
  Scotland: 4,
  Patagonia: 3,
  Alps: 3
};

/** For when the media host's own list can't be had. */
export const builtInAerials = Object.entries(films).map(([place, count]) => {
  const group = place.toLowerCase().replace(' ', '-');
  const assets = Array.from({ length: count }, (_, index) => ({
    id: `${group}-${index + 1}`,
    url: `${addressOf(PUBLIC_AERIAL_FILMS_URL)}/${group}-${index + 1}.mov`,
    accessibilityLabel: place,
    type: 'video',
    timeOfDay: index % 3 === 2 ? 'night' : 'day'
  }));
  return { id: group, assets };
});
