import { expect, test } from 'vitest';
import { askForLargePhoto, findPhotoAddress } from './socialPhoto.ts';

test.each([
  ['https://lh3.googleusercontent.com/a/abc=s96-c', 'https://lh3.googleusercontent.com/a/abc=s512-c'],
  ['https://lh3.googleusercontent.com/x/s96-c/photo.jpg', 'https://lh3.googleusercontent.com/x/s512-c/photo.jpg'],
  ['https://example.com/googleusercontent.com/a=s96-c', 'https://example.com/googleusercontent.com/a=s96-c']
])('%s is asked for as %s', (address, expected) => {
  expect(askForLargePhoto(address)).toBe(expected);
});

test.each([
  ['own', 'provider', 'provider'],
  ['own', null, 'own'],
  [null, null, null]
])('of %s and %s the photo is %s', (photoURL, photoOfProvider, expected) => {
  const providerData = [{ photoURL: photoOfProvider }] as never;
  expect(findPhotoAddress({ photoURL, providerData })).toBe(expected);
});
