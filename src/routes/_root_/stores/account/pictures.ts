import { get } from 'svelte/store';
import { activeSeniorProfileId, user } from '../records/declarations.ts';
import type { Media, Profile, ProfileLink } from '../records/types.ts';
import { acceptedTypes, deleteUploadedFile, maxSize, uploadFile } from '../services/files.ts';
import { fetchList, fetchRecord } from '../services/listen.ts';

/* The pictures of profiles and links: a record and the file store change together, or neither does. */

/** What a file chooser offers. */
export const pictureChooserTypes = ['.jpg', '.jpeg', '.png', '.webp', ...acceptedTypes].join(',');

/** Why a picked file can't be uploaded, as a sentence; empty if it can. */
export function findPictureProblem({ type, size }: File): string {
  if (!acceptedTypes.includes(type)) return 'Invalid type. Only JPG, PNG, WebP allowed.';
  return size > maxSize ? `Too large (${(size / 1024 / 1024).toFixed(1)}MB). Max 10MB.` : '';
}

/** Nothing has been written. The message is that of the first upload that failed. */
export class PictureUploadError extends Error {
  readonly list: string;

  constructor(list: string, cause: unknown) {
    super(cause instanceof Error ? cause.message : '', { cause });
    this.list = list;
  }
}

async function deleteFiles(pictures: Media[]): Promise<void> {
  // A file that stays behind is shown nowhere.
  const warn = (id: string) => console.warn(`Rollback: failed to delete ${id}`);
  await Promise.all(pictures.map(({ id }) => deleteUploadedFile(id).catch(() => warn(id))));
}

/** The addresses of all pictures in the profiles and links that this person can see, as the server has them. */
async function fetchShownAddresses(peopleIds: string[]): Promise<Set<string | undefined>> {
  const ownId = get(user)?.uid ?? '';
  const managedId = get(activeSeniorProfileId);
  const fetchLinks = (side: keyof ProfileLink, id: string) =>
    fetchList<ProfileLink>({
      query: ({ db, collection, query, where }) => query(collection(db, 'profileLinks'), where(side, '==', id))
    });
  const ids = [...new Set([ownId, managedId ?? ownId, ...peopleIds])];
  const [people, ...lists] = await Promise.all([
    Promise.all(ids.map((id) => fetchRecord<Partial<Profile>>({ collection: 'profiles', id }))),
    fetchLinks('seniorProfileId', ownId),
    fetchLinks('caregiverProfileId', ownId),
    ...(managedId ? [fetchLinks('seniorProfileId', managedId)] : [])
  ]);
  const pictures = [
    ...people.flatMap((person) => [person?.photoMedia, person?.insuranceCardPhotos]),
    ...lists.flatMap(({ records }) => records).flatMap((link) => [link.photos, link.seniorPhotos])
  ];
  return new Set(pictures.flat().map((picture) => picture?.downloadUrl));
}

/** One file can stand in several records: a new link starts with the caregiver's profile photo. */
async function deleteUnlessShown(pictures: Media[], peopleIds: string[]): Promise<void> {
  // Presets and photos of other services are no files of ours.
  const files = pictures.filter(({ id, downloadUrl }) => id && downloadUrl?.includes('/api/tovira/files/'));
  if (!files.length) return;
  try {
    const shown = await fetchShownAddresses(peopleIds);
    await deleteFiles(files.filter(({ downloadUrl }) => !shown.has(downloadUrl)));
  } catch (error) {
    console.warn('Pictures are kept, as they may still be shown somewhere.', error);
  }
}

interface Save<Name extends string> {
  /** Each list in the order to store it in: picked files and pictures that are stored already. */
  lists: Record<Name, (File | Media)[]>;
  /** Stored pictures that the user took out or replaced. */
  removed?: Media[];
  /** Whose profile photo such a picture could be, beside one's own and the managed senior's: both ends of a link. */
  peopleIds?: string[];
  /** Writes the record, with a stored picture in the place of each file. */
  write: (lists: Record<Name, Media[]>) => Promise<unknown>;
}

/**
 * Uploads list by list, writes, and gives the lists as they are stored. After a failure, a `PictureUploadError` or that
 * of `write`, the same call can be made again. Nobody waits for files to be cleared away.
 */
export async function savePictures<Name extends string>(save: Save<Name>): Promise<Record<Name, Media[]>> {
  const { lists, removed = [], peopleIds = [], write } = save;
  const uploaded: Media[] = [];
  const stored = {} as Record<Name, Media[]>;

  async function store(picture: File | Media, sortOrderId: number): Promise<Media> {
    if (!(picture instanceof File)) return { ...picture, sortOrderId };
    const media = await uploadFile(picture);
    uploaded.push(media);
    return { ...media, sortOrderId };
  }

  for (const name of Object.keys(lists) as Name[]) {
    const results = await Promise.allSettled(lists[name].map(store));
    const failure = results.find((result) => result.status === 'rejected');
    if (failure) {
      void deleteFiles(uploaded);
      throw new PictureUploadError(name, failure.reason);
    }
    stored[name] = results.filter((result) => result.status === 'fulfilled').map(({ value }) => value);
  }

  try {
    await write(stored);
  } catch (error) {
    // The write may have arrived, and only its answer been lost.
    void deleteUnlessShown(uploaded, peopleIds);
    throw error;
  }
  void deleteUnlessShown(removed, peopleIds);
  return stored;
}
