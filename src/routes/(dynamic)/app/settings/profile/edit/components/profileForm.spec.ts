import { expect, test } from 'vitest';
import { normalizeProfile } from '#stores/records/normalizers.ts';
import type { Media } from '#stores/records/types.ts';
import { findChanges, toFields, toValues, type ProfileEdit } from './profileForm.ts';

const aProfile = (fields = {}) => normalizeProfile({ nickname: 'Anna', isSenior: true, ...fields }).data;
const card = (id: string, sortOrderId = 0) => ({ id, downloadUrl: `/files/${id}`, sortOrderId }) as Media;
const noEdit: ProfileEdit = { changes: {}, addedCards: [], removedCards: [] };
const noon = { seconds: Date.UTC(1947, 5, 14, 12) / 1000, nanoseconds: 0 };

test.each<[string, object, Partial<ProfileEdit>, object]>([
  ['no gender is "prefer not to say"', { weight: null }, {}, { genderId: '0', weight: 0 }],
  ['a birthday keeps its day', { birthday: noon }, {}, { birthday: new Date('1947-06-14T00:00:00Z') }],
  [
    'the single card of an old profile',
    { insuranceCardPhotoMedia: card('a', 7) },
    {},
    { insuranceCardPhotos: [card('a')] }
  ],
  [
    "somebody else's card stays",
    { insuranceCardPhotos: [card('a'), card('theirs', 1)] },
    { addedCards: [card('mine')], removedCards: [card('a')] },
    { insuranceCardPhotos: [card('theirs'), card('mine', 1)] }
  ],
  [
    'a ready-made picture takes the place of a photo',
    { photoMedia: { ...card('old'), fileSizeInBytes: 9 } },
    { photo: '/preset.png' },
    { photoMedia: { id: 'old', downloadUrl: '/preset.png', fileSizeInBytes: 0 }, socialPhotoSource: null }
  ]
])('%s', (_, stored, edit, fields) => {
  expect(toFields({ ...noEdit, ...edit }, aProfile(stored))).toMatchObject(fields);
});

test('two people who each switch off a role leave one', () => {
  const loaded = toValues(aProfile({ isCaregiver: true }));
  const changes = findChanges({ ...loaded, isSenior: false }, loaded);
  const fields = toFields({ ...noEdit, changes }, aProfile({ isCaregiver: false }));
  expect(fields).toMatchObject({ isSenior: false, isCaregiver: true });
  expect(Object.keys(fields)).not.toContain('birthday');
});
