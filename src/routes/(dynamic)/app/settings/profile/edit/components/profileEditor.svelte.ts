import { get } from 'svelte/store';
import { toast } from 'svelte-sonner';
import { showFailure } from '#components/forms/failures.ts';
import { processAvatarImage } from '#lib/app-template/utils/processAvatarImage.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { findProblems, type Problems } from '#lib/multi/utils/findProblems.ts';
import { findPictureProblem, PictureUploadError, savePictures } from '#stores/account/pictures.ts';
import { assertSubject, updateSubjectProfile } from '#stores/account/subject.ts';
import { subjectProfile } from '#stores/records/declarations.ts';
import type { Media, Profile } from '#stores/records/types.ts';
import { completeMilestone, logAnalyticsEvent } from '#stores/services/analytics.ts';
import { acceptedTypes, maxSize } from '#stores/services/files.ts';
import { escapeMarkup } from '#ui/texts/formattedText.ts';
import { cardsOf, findChanges, missingRole, mostCards, profileRules, toFields, toValues } from './profileForm.ts';

const clientError = errorReporter('src/routes/tovira/app/settings/profile/edit/+page');

/** An insurance card that is stored or was just picked; or for a moment, why a file can't be one. */
export type InsuranceSlot = { key: string; picture?: File | Media; error?: string };

const aSlot = (content: Omit<InsuranceSlot, 'key'>): InsuranceSlot => ({ key: crypto.randomUUID(), ...content });

function findPhotoProblem({ type, size }: File): string {
  if (!acceptedTypes.includes(type)) return 'Invalid file type. Only JPG, PNG, and WebP images are accepted.';
  return size > maxSize ? `File is too large (${(size / 1024 / 1024).toFixed(1)}MB). Maximum size is 10MB.` : '';
}

/** One person's profile while it is edited. Nothing is written or uploaded before `save`. */
export class ProfileEditor {
  /** The profile as it is stored, as far as the form knows. */
  loaded: Profile;
  values: ReturnType<typeof toValues>;
  /** A picked file or the address of a ready-made picture, in place of the stored photo. */
  newPhoto = $state.raw<File | string>();
  slots = $state.raw<InsuranceSlot[]>([]);
  /** By field, and under "photo", "cards" and "role". */
  problems = $state<Problems>({});
  isSaving = $state(false);

  readonly #id: string;
  #cropping: Promise<void> | undefined;
  /** Cards of saves that seemed to fail. One may have arrived all the same, and the next try must not double them. */
  #triedCards: Media[] = [];

  constructor(id: string, person: Profile) {
    this.#id = id;
    this.loaded = $state.raw(person);
    this.values = $state(toValues(person));
    this.reset();
  }

  get cardCount(): number {
    return this.slots.filter(({ picture }) => picture).length;
  }

  get newCards(): File[] {
    return this.slots.map(({ picture }) => picture).filter((picture) => picture instanceof File);
  }

  get #removedCards(): Media[] {
    return cardsOf(this.loaded).filter((card) => !this.slots.some(({ picture }) => picture === card));
  }

  get #changes() {
    return findChanges(this.values, toValues(this.loaded));
  }

  get isChanged(): boolean {
    return !!this.newPhoto || Object.keys(this.#changes).length + this.newCards.length + this.#removedCards.length > 0;
  }

  reset = (): void => {
    this.values = toValues(this.loaded);
    this.newPhoto = undefined;
    this.slots = cardsOf(this.loaded).map((picture) => aSlot({ picture }));
    this.problems = {};
    this.#triedCards = [];
  };

  /** What the user hasn't touched shows what is stored: whoever adds to an outdated list of allergies deletes one. */
  follow(id: string, person: Profile): void {
    if (id !== this.#id || this.isSaving) return;
    const gone = [...this.#removedCards, ...this.#triedCards].map((card) => card.id);
    const keyOf = (card: Media) =>
      this.slots.find(({ picture }) => (picture as Media)?.downloadUrl === card.downloadUrl)?.key;
    const stored = cardsOf(person)
      .filter((card) => !gone.includes(card.id))
      .map((picture) => ({ key: keyOf(picture) ?? crypto.randomUUID(), picture }));
    this.slots = [...stored, ...this.slots.filter(({ picture }) => !picture || picture instanceof File)];
    this.values = { ...toValues(person), ...this.#changes };
    this.loaded = person;
  }

  choosePhoto = (photo: File | string | undefined): void => {
    if (photo === this.newPhoto) return;
    this.problems.photo = photo instanceof File ? findPhotoProblem(photo) : '';
    this.newPhoto = this.problems.photo || photo === this.loaded.photoMedia?.downloadUrl ? undefined : photo;
    if (this.newPhoto instanceof File) this.#cropping = this.#crop(this.newPhoto);
  };

  async #crop(file: File): Promise<void> {
    const cropped = await processAvatarImage(file).catch(() => undefined);
    if (this.newPhoto !== file) return;
    this.newPhoto = cropped;
    if (!cropped) this.problems.photo = 'Failed to process image. Please try a different file.';
  }

  addCards(files: File[]): void {
    this.problems.cards = '';
    for (const file of files.slice(0, Math.max(0, mostCards - this.cardCount))) {
      const problem = findPictureProblem(file);
      this.slots = [...this.slots, aSlot({ picture: file })];
      if (problem) this.refuseCard(file, problem);
    }
  }

  refuseCard(file: File, problem: string): void {
    const refusal = aSlot({ error: `"${file.name}": ${problem}` });
    this.slots = this.slots.map((slot) => (slot.picture === file ? refusal : slot));
    setTimeout(() => this.removeSlot(refusal.key), 4 * timeUnits.SECOND);
  }

  removeSlot(key: string): void {
    this.slots = this.slots.filter((slot) => slot.key !== key);
  }

  /** Answers whether it is saved. If not, the user has been told why, and the form is as it was filled. */
  async save(): Promise<boolean> {
    if (this.isSaving) return false;
    this.problems = findProblems(profileRules, this.values);
    if (!this.values.isSenior && !this.values.isCaregiver) {
      this.problems.role = missingRole.title;
      showFailure(missingRole);
    }
    if (Object.keys(this.problems).length) return false;

    this.isSaving = true;
    const progress = toast.loading('Saving your profile...');
    try {
      this.loaded = await this.#write();
      this.reset();
      toast.success('Profile updated successfully!', { id: progress });
      void logAnalyticsEvent('complete_profile');
      void completeMilestone('PP');
      return true;
    } catch (error) {
      toast.dismiss(progress);
      this.#explain(error as Error);
      return false;
    } finally {
      this.isSaving = false;
    }
  }

  /** Gives the profile as it is stored afterwards. */
  async #write(): Promise<Profile> {
    await this.#cropping;
    assertSubject(this.#id);
    const { newPhoto } = this;
    const changes = this.#changes;
    const live = get(subjectProfile)!;
    const removedCards = [...this.#removedCards, ...this.#triedCards];
    let saved = live;

    await savePictures({
      lists: { photo: newPhoto instanceof File ? [newPhoto] : [], cards: this.newCards },
      removed: [...removedCards, ...(newPhoto && live.photoMedia ? [live.photoMedia] : [])],
      write: async ({ photo: [uploaded], cards: addedCards }) => {
        this.#triedCards.push(...addedCards);
        const edit = { changes, photo: newPhoto instanceof File ? uploaded : newPhoto, addedCards, removedCards };
        const applyEdit = (stored: Profile) => {
          const fields = toFields(edit, stored);
          saved = { ...stored, ...fields };
          return fields;
        };
        const displayName = changes.nickname ?? live.nickname;
        await updateSubjectProfile(applyEdit, { loadedId: this.#id, displayName }).catch((error) => {
          throw clientError(error, 'handleSubmit', 'SAVE_PROFILE');
        });
      }
    });
    return saved;
  }

  #explain(error: Error): void {
    if (!(error instanceof PictureUploadError)) {
      clientError(error, 'handleSubmit', 'HANDLE_SUBMIT');
      const description = error.message || 'An error occurred while updating your profile. Please try again.';
      showFailure({ title: 'Update Failed', description: escapeMarkup(description) });
    } else if (error.list === 'photo') {
      clientError(error, 'handleSubmit', 'UPLOAD_AVATAR');
      this.problems.photo = error.message || 'Failed to upload profile photo. Please try again.';
    } else {
      this.problems.cards = 'Failed to upload one or more insurance card photos. Please try again.';
    }
  }
}
