import { openDialog } from '#components/dialogs/globalDialog.svelte.ts';
import { linkSwitches, type LinkSide } from '#stores/links/linkEdits.ts';
import { LinkError } from '#stores/records/errors.ts';
import { escapeMarkup } from '#ui/texts/formattedText.ts';

const roleHint = (role: string) =>
  `If you are actually the ${role}, you can <span class="underline">change your role here.</span>`;

/** What people get wrong, as against what goes wrong. */
const mistakes: Partial<Record<LinkError['code'], { title: string; description: string; hint?: string }>> = {
  ALREADY_CONNECTED: {
    title: 'Already Connected',
    description: 'These accounts are already linked. You can manage the connection in your profile settings.'
  },
  INVALID_CODE: {
    title: 'Invalid Code',
    description: 'The code you entered or scanned is not recognized. Please double-check for typos and try again.'
  },
  INVALID_CONNECTION: {
    title: 'Invalid Connection',
    description:
      "Caregivers cannot be linked to each other. Please scan the QR code or enter the code from the Senior's device to start managing their care.",
    hint: roleHint('Senior')
  },
  ROLE_MISMATCH: {
    title: 'Role Mismatch',
    description:
      'You are trying to connect two Senior accounts. To link a device, one person must be the Senior and the other must be the Caregiver.',
    hint: roleHint('Caregiver')
  }
};

/** Says why there is no link. What is no mistake of the user's goes to `report`, too. */
export function showLinkFailure(error: unknown, side: LinkSide, report: (error: unknown) => void): void {
  const mistake = error instanceof LinkError ? mistakes[error.code] : undefined;
  const description = escapeMarkup((error as Error).message || 'Something went wrong. Please try again.');
  openDialog('controlDialogError', {
    icon: 'tovira-icon-error',
    // A sister reads out her own, somebody types the one on the TV, or it was renewed since: there is no typo to find.
    ...(mistake === mistakes.INVALID_CODE && {
      hint: `It must be the ${linkSwitches[side].other}'s own code, as their app shows it now.`
    }),
    ...(mistake ?? { title: 'Link Failed', description })
  });
  if (!mistake) report(error);
}
