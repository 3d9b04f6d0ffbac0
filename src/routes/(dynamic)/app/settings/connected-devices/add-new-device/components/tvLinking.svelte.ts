import { get } from 'svelte/store';
import { toast } from 'svelte-sonner';
import { isCodeComplete } from '#components/codes/linkCode.ts';
import { openDialog } from '#components/dialogs/globalDialog.svelte.ts';
import { showFailure, type Explanation } from '#components/forms/failures.ts';
import { isMobileView } from '#lib/app-template/stores/interface.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { forwardTo } from '#navigation/navigationGate.ts';
import { paths } from '#navigation/paths.ts';
import { linkSeniorToDevice } from '#stores/devices/deviceLinking.ts';
import { subjectId, user } from '#stores/records/declarations.ts';
import { DeviceLinkError } from '#stores/records/errors.ts';
import { nameSubject } from '#stores/records/nameSubject.ts';
import { escapeMarkup } from '#ui/texts/formattedText.ts';

export const reporterOf = (view: 'ViewMobile' | 'ViewWide') =>
  errorReporter(`src/routes/tovira/(dynamic)/app/settings/connected-devices/add-new-device/components/${view}`);

const refusals: Partial<Record<DeviceLinkError['code'], Explanation>> = {
  ALREADY_LINKED: {
    title: 'Already Linked',
    get description() {
      return escapeMarkup(nameSubject('Your account is already connected to this TV.'));
    }
  },
  TV_FULL: {
    title: 'TV Is Full',
    description: 'This TV already has 6 seniors linked. Please unlink one before adding another.'
  }
};

/** The code of a TV, and the attempt to link the senior on screen with it. */
export class TvLinking {
  code = $state('');
  /** The code that was last refused as unknown, until another one is entered. */
  invalidCode = $state('');
  isLinking = $state(false);
  readonly canLink = $derived(isCodeComplete(this.code) && !this.isLinking);

  enter = (code: string): void => {
    if (code && code !== this.code) this.invalidCode = '';
    this.code = code;
  };

  /** Answers whether the TV is linked now. */
  async handleLink(): Promise<boolean> {
    if (!this.canLink || !get(user)) return false;
    const { code } = this;
    this.invalidCode = '';
    this.isLinking = true;
    const linking = linkSeniorToDevice(code, get(subjectId));
    toast.promise(linking, { loading: 'Verifying code...', success: 'TV linked successfully!' });
    try {
      await linking;
    } catch (error) {
      this.#explain(error as Error, code);
      return false;
    } finally {
      this.isLinking = false;
    }
    this.code = '';
    // Whoever has gone to another page meanwhile is not called back.
    if (location.pathname === paths.addNewDevice) forwardTo(paths.deviceList);
    openDialog('controlDialogSuccess', {
      icon: 'tovira-icon-shield-check',
      title: 'Success!',
      description: escapeMarkup(nameSubject('Your TV is now linked and ready to show medication alerts.'))
    });
    return true;
  }

  #explain(error: Error, code: string): void {
    const reason = error instanceof DeviceLinkError ? error.code : undefined;
    if (reason === 'INVALID_CODE') return void (this.invalidCode = code);
    if (!reason) reporterOf(get(isMobileView) ? 'ViewMobile' : 'ViewWide')(error, 'handleLink', 'HANDLE_LINK');
    const description = escapeMarkup(error.message || 'Something went wrong. Please try again.');
    showFailure((reason && refusals[reason]) ?? { title: 'Link Failed', description });
  }
}
