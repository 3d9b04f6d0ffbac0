import { createToviraDeleteDialog } from '#lib/multi/stores/dialog.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { findPictureProblem, PictureUploadError, savePictures } from '#stores/account/pictures.ts';
import type { PhotoChanges } from '#stores/links/linkEdits.ts';
import type { Media } from '#stores/records/types.ts';

/** A stored picture, a picked file that waits for the save, or for a moment the reason why a file was refused. */
export interface PhotoItem {
  key: string;
  media?: Media;
  file?: File;
  previewUrl?: string;
  error?: string;
}

export const maxPhotos = 20;

const toItem = (fields: Omit<PhotoItem, 'key'>): PhotoItem => ({ key: crypto.randomUUID(), ...fields });

function release({ file, previewUrl }: PhotoItem): void {
  if (file && previewUrl) URL.revokeObjectURL(previewUrl);
}

/** The pictures of one person in a link while they are edited. Nothing reaches the server before `save`. */
export class Gallery {
  items = $state.raw<PhotoItem[]>([]);
  defaultKey = $state<string>();
  /** Shown under the pictures. */
  error = $state('');
  isUploading = $state(false);
  #saved = $state.raw<{ items: PhotoItem[]; defaultKey?: string }>({ items: [] });

  readonly usable = $derived(this.items.filter(({ error }) => !error));
  readonly defaultItem = $derived(this.usable.find(({ key }) => key === this.defaultKey));
  /** Stored pictures that were taken out. */
  readonly removed = $derived(this.#saved.items.flatMap((item) => (this.items.includes(item) ? [] : [item.media!])));
  readonly isChanged = $derived(
    this.removed.length > 0 || this.items.some(({ file }) => file) || this.defaultKey !== this.#saved.defaultKey
  );

  constructor(photos: Media[], defaultId?: string | null) {
    this.#fill(photos, defaultId);
  }

  #fill(photos: Media[], defaultId?: string | null): void {
    const items = photos.flatMap((media) =>
      media.downloadUrl ? toItem({ media, previewUrl: media.downloadUrl }) : []
    );
    this.#saved = { items, defaultKey: (items.find(({ media }) => media?.id === defaultId) ?? items[0])?.key };
    this.discard();
  }

  /** Back to what is stored. */
  discard(): void {
    this.items.forEach(release);
    ({ items: this.items, defaultKey: this.defaultKey } = this.#saved);
    this.error = '';
  }

  /** Takes as many files as there is room for. */
  pick(files: File[]): void {
    for (const file of files.slice(0, Math.max(0, maxPhotos - this.usable.length))) {
      this.error = '';
      const problem = findPictureProblem(file);
      const item = toItem(
        problem ? { error: `"${file.name}": ${problem}` } : { file, previewUrl: URL.createObjectURL(file) }
      );
      this.items = [...this.items, item];
      if (problem) setTimeout(() => this.#remove(item), 4 * timeUnits.SECOND);
      else this.defaultKey ??= item.key;
    }
  }

  /** Where there is room for one picture only. */
  pickOnly(file: File): void {
    this.error = findPictureProblem(file);
    if (this.error) return;
    for (const item of this.items) this.#remove(item);
    this.pick([file]);
  }

  choose({ key }: PhotoItem): void {
    this.defaultKey = key;
  }

  handleRemove(item: PhotoItem): void {
    createToviraDeleteDialog({
      title: 'Remove Photo',
      description: 'Are you sure you want to remove this photo?',
      deleteDialog: { isIconVisible: true, bypassPin: true },
      callback: () => this.#remove(item)
    });
  }

  #remove(item: PhotoItem): void {
    release(item);
    this.items = this.items.filter((other) => other !== item);
    if (this.defaultKey === item.key) this.defaultKey = this.usable[0]?.key;
  }

  /**
   * Uploads the picked files and has the record written, with the whole list and with what the user did to it. After a
   * failure all is as it was; that of an upload is a `PictureUploadError`, and stands in `error`.
   */
  async save(
    cleanUp: { removed: Media[]; peopleIds?: string[] },
    write: (photos: Media[], changes?: PhotoChanges) => Promise<unknown>
  ): Promise<void> {
    const { usable, isChanged } = this;
    const defaultIndex = usable.findIndex(({ key }) => key === this.defaultKey);
    const isDefaultNew = this.defaultKey !== this.#saved.defaultKey;
    const removedIds = this.removed.map(({ id }) => id);
    this.error = '';
    this.isUploading = usable.some(({ file }) => file);
    try {
      const { photos } = await savePictures({
        ...cleanUp,
        lists: { photos: usable.map(({ file, media }) => file ?? media!) },
        write: ({ photos }) => {
          this.isUploading = false;
          const added = photos.filter((_, index) => usable[index]!.file);
          const defaultId = isDefaultNew ? photos[defaultIndex]?.id : undefined;
          return write(photos, isChanged ? { added, removedIds, defaultId } : undefined);
        }
      });
      this.#fill(photos, photos[defaultIndex]?.id);
    } catch (error) {
      if (error instanceof PictureUploadError) this.error = "Couldn't upload one or more photos. Please try again.";
      throw error;
    } finally {
      this.isUploading = false;
    }
  }
}
