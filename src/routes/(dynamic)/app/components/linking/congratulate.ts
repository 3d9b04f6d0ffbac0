import { closeDialog, openDialog } from '#components/dialogs/globalDialog.svelte.ts';
import { forwardTo } from '#navigation/navigationGate.ts';
import { paths } from '#navigation/paths.ts';
import type { LinkSide } from '#stores/links/linkEdits.ts';
import { nameSubject } from '#stores/records/nameSubject.ts';
import { boldName, escapeMarkup } from '#ui/texts/formattedText.ts';

const greetings = {
  caregiver: {
    title: 'Connection Established!',
    describe: (name: string) =>
      `You are now linked to ${name}'s profile. You can start managing routines and receiving alerts immediately.`,
    continueText: 'OK',
    home: paths.dashboard
  },
  senior: {
    title: 'Link Successful!',
    describe: (name: string) =>
      `${nameSubject('Your', 'The')} accounts are now connected. ` +
      `${name} can now assist ${escapeMarkup(nameSubject('you with your', 'with your'))} health routine.`,
    continueText: undefined,
    home: paths.care
  }
};

/** Tells one side that it is linked with `name` now, and then leads it to where that person shows. */
export function congratulate(side: LinkSide, name: string): void {
  const { describe, home, ...words } = greetings[side];
  // When both link at the same moment, one of them has just been told that they are linked already.
  closeDialog('controlDialogError');
  openDialog('controlDialogSuccess', {
    ...words,
    icon: 'tovira-icon-shield-check',
    description: describe(boldName(name)),
    closeCallback: () => forwardTo(home)
  });
}
