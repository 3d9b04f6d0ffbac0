import { untrack } from 'svelte';
import { fromStore, get } from 'svelte/store';
import { isCodeComplete } from '#components/codes/linkCode.ts';
import { isMobileView } from '#lib/app-template/stores/interface.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import type { LinkSide } from '#stores/links/linkEdits.ts';
import { takeBackNews } from '#stores/links/circleNews.ts';
import { areLinksKnown } from '#stores/links/liveLinks.ts';
import { refreshLinkCodes } from '#stores/links/linkUpdates.ts';
import { areLinkCodesStale } from '#stores/links/profileLinks.ts';
import { profileLinks, subjectId, subjectProfile } from '#stores/records/declarations.ts';
import { underToast, type Progress } from '../underToast.ts';
import { congratulate } from './congratulate.ts';
import { showLinkFailure } from './linkFailure.ts';

interface Options {
  /** As whom the person on screen links. */
  side: LinkSide;
  /** The page's name in reports. */
  filePath: string;
  connect: (code: string) => Promise<{ nickname: string; linkId: string }>;
  /** The toast of wide screens. */
  progress: Progress;
}

/**
 * A page on which either of two people enters the other's code. It keeps the own code fresh and congratulates once,
 * whoever made the link. Create it while the page is created.
 */
export class Linking {
  code = $state('');
  isLinking = $state(false);
  isRefreshing = $state(false);
  /** On a phone, the less usual way of the two lies in a sheet. */
  isSheetOpen = $state(false);
  readonly canLink = $derived(isCodeComplete(this.code) && !this.isLinking);

  readonly #options: Options;
  #isGreeted = false;
  #isGone = false;

  constructor(options: Options) {
    this.#options = options;
    this.#refreshStaleCodes();
    this.#watchForNewLink();
    $effect(() => () => (this.#isGone = true));
  }

  handleSubmit = async (event: SubmitEvent): Promise<void> => {
    event.preventDefault();
    if (!this.canLink) return;
    this.isLinking = true;
    await underToast(this.#link(), get(isMobileView) ? undefined : this.#options.progress);
    this.isLinking = false;
  };

  async #link(): Promise<boolean> {
    try {
      const { nickname, linkId } = await this.#options.connect(this.code);
      this.#greet(nickname, linkId);
      return true;
    } catch (error) {
      // The other side was quicker, or only the answer was lost.
      if (this.#isGreeted) return true;
      showLinkFailure(error, this.#options.side, () =>
        errorReporter(this.#options.filePath)(error, 'handleLink', 'HANDLE_LINK')
      );
      return false;
    }
  }

  #greet(name: string, linkId: string): void {
    if (this.#isGreeted || this.#isGone) return;
    this.#isGreeted = true;
    this.code = '';
    this.isSheetOpen = false;
    congratulate(this.#options.side, name);
    takeBackNews(linkId);
  }

  #refreshStaleCodes(): void {
    const person = fromStore(subjectProfile);
    const id = $derived(person.current?.id);
    const code = $derived(person.current?.[`${this.#options.side}LinkCode`]);
    let oldCode: string | undefined;
    $effect(() => {
      if (!id || !untrack(() => areLinkCodesStale(person.current))) return;
      oldCode = untrack(() => code);
      this.isRefreshing = true;
      // A failure is reported there, and the old code still works.
      refreshLinkCodes(id).catch(() => (this.isRefreshing = false));
    });
    // On a slow line the new code comes well after the write, and the old one must not be handed on meanwhile.
    $effect(() => {
      if (code !== oldCode) this.isRefreshing = false;
    });
  }

  #watchForNewLink(): void {
    const [links, isKnown, ownId] = [fromStore(profileLinks), fromStore(areLinksKnown), fromStore(subjectId)];
    // Right after a sign-in the list is empty, and every old link would pass for a new one.
    let oldIds: string[] | undefined;
    $effect(() => {
      if (!isKnown.current) return;
      const old = (oldIds ??= links.current.map(({ id }) => id));
      const own = links.current.filter((link) => link[`${this.#options.side}ProfileId`] === ownId.current);
      const fresh = own.find(({ id }) => !old.includes(id));
      if (fresh) untrack(() => this.#greet(fresh.resolvedNickname, fresh.id));
    });
  }
}
