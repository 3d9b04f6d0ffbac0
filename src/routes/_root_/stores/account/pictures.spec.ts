import { beforeEach, expect, test, vi } from 'vitest';
import { delay } from '#lib/multi/utils/time.ts';
import type { Media } from '../records/types.ts';
import { savePictures } from './pictures.ts';

const server = vi.hoisted(() => ({
  files: new Set<string>(),
  profilePhoto: null as object | null,
  linkPhotos: [] as object[],
  isReadable: true
}));
const aPicture = (id: string) => ({ id, downloadUrl: `https://api/api/tovira/files/${id}` }) as Media;
const aFile = (name: string) => new File([], name);

vi.mock('../services/files.ts', () => ({
  acceptedTypes: [],
  async uploadFile({ name }: File) {
    if (name === 'broken') throw new Error('No room');
    server.files.add(name);
    return aPicture(name);
  },
  deleteUploadedFile: async (id: string) => server.files.delete(id)
}));
vi.mock('../services/listen.ts', () => ({
  async fetchRecord({ id }: { id: string }) {
    if (!server.isReadable) throw new Error('No network');
    return id === 'daughter' ? { photoMedia: server.profilePhoto } : {};
  },
  fetchList: async () => ({ records: [{ photos: server.linkPhotos }] })
}));

async function filesLeft(): Promise<string[]> {
  await delay(0);
  return [...server.files];
}

beforeEach(
  () => void Object.assign(server, { files: new Set(), profilePhoto: null, linkPhotos: [], isReadable: true })
);

test('a failed upload writes nothing and takes the uploads of every list back', async () => {
  const write = vi.fn();
  const saving = savePictures({ lists: { photo: [aFile('me')], cards: [aFile('broken'), aFile('back')] }, write });
  await expect(saving).rejects.toMatchObject({ list: 'cards', message: 'No room' });
  expect(write).not.toHaveBeenCalled();
  expect(await filesLeft()).toEqual([]);
});

test.each([
  [false, []],
  [true, ['new']]
])('after a failed write (that arrived: %s) the files are %j', async (hasArrived, files) => {
  async function write({ photos }: { photos: Media[] }) {
    if (hasArrived) server.linkPhotos = photos;
    throw new Error('No answer');
  }
  await expect(savePictures({ lists: { photos: [aFile('new')] }, write })).rejects.toThrow('No answer');
  expect(await filesLeft()).toEqual(files);
});

test.each([
  [true, ['portrait', 'shared', 'new']],
  [false, ['portrait', 'shared', 'unused', 'new']]
])('a removed picture goes only if the server says (%s) that nothing shows it', async (isReadable, files) => {
  const removed = ['portrait', 'shared', 'unused'].map(aPicture);
  const [profilePhoto, shared] = removed;
  Object.assign(server, {
    files: new Set(removed.map(({ id }) => id)),
    profilePhoto,
    linkPhotos: [shared],
    isReadable
  });
  const lists = { photos: [aFile('new'), aPicture('old')] };
  const { photos } = await savePictures({ lists, removed, peopleIds: ['daughter'], write: async () => {} });
  expect(photos.map(({ id, sortOrderId }) => `${sortOrderId} ${id}`)).toEqual(['0 new', '1 old']);
  expect(await filesLeft()).toEqual(files);
});
