import { expect, test } from 'vitest';
import { caregiverPictureUrl, getRelationshipIcon, getRelationshipLabel, seniorPictureUrl } from './careCircle.ts';
import type { Media } from '../records/types.ts';

const photo = (id: string) => ({ id, downloadUrl: `/${id}.jpg` }) as Media;
const photos = [photo('one'), photo('two')];

test.each([
  ['the chosen photo', photos, 'two', '/two.jpg'],
  ['the first one when the chosen one was removed', photos, 'gone', '/one.jpg'],
  ['the profile photo when there is none', [], 'two', '/profile.jpg']
])('a link shows %s', (_, pictures, chosen, shown) => {
  expect(caregiverPictureUrl({ photos: pictures, defaultPhotoId: chosen }, '/profile.jpg')).toBe(shown);
  expect(seniorPictureUrl({ seniorPhotos: pictures, seniorDefaultPhotoId: chosen }, '/profile.jpg')).toBe(shown);
});

test('a relationship that nobody knows any more shows as it is stored', () => {
  expect([getRelationshipLabel('spouse-partner'), getRelationshipLabel('aunt')]).toEqual(['Spouse / Partner', 'aunt']);
  expect(getRelationshipIcon('aunt')).toBe('');
});
