import { get } from 'svelte/store';
import { toast } from 'svelte-sonner';
import { canManageProfile, isLinkDisabled, seniorNameOf } from '#stores/links/careCircle.ts';
import { clearPendingAccessRequest, requestFullAccess } from '#stores/links/linkUpdates.ts';
import { profile } from '#stores/records/declarations.ts';
import type { ProfileLink } from '#stores/records/types.ts';
import { completeMilestone, logAnalyticsEvent, setAnalyticsUserId } from '#stores/services/analytics.ts';
import type { MenuFieldItem } from '#ui/menus/MenuField.svelte';
import { changeManaged } from './managing.ts';

/**
 * Lets a caregiver work in the profile of a link's senior, or says why not; answers whether it began. `settleMode` ends
 * it when the link no longer allows it.
 */
export async function startRemoteControl(link: ProfileLink): Promise<boolean> {
  if (!canManageProfile(link)) {
    toast.error('You do not have permission to manage this profile.');
    return false;
  }
  if (isLinkDisabled(link)) {
    toast.warning('You cannot manage this profile while the connection is disabled.');
    return false;
  }

  if (!(await changeManaged(link))) return false;

  // The statistics count it for the senior.
  const ownId = get(profile)?.id;
  void setAnalyticsUserId(link.seniorProfileId);
  void logAnalyticsEvent('start_remote_control', { caregiver_profile_id: ownId });
  if (ownId) void setAnalyticsUserId(ownId);
  void completeMilestone('RC', link.seniorProfileId);

  toast.success(`Managing ${seniorNameOf(link)}'s profile.`);
  return true;
}

/** The entry of a caregiver's menus that takes over the senior's profile, asks for that right, or withdraws the request. */
export function remoteControlItem(link: ProfileLink): MenuFieldItem {
  if (canManageProfile(link)) {
    return {
      label: 'Full Profile Management',
      iconClass: 'icon-user-gear-bold',
      onClick: () => startRemoteControl(link)
    };
  }
  if (link.hasPendingFullAccessRequest) {
    return {
      label: 'Cancel Access Request',
      iconClass: 'icon-x-bold',
      onClick: () =>
        toast.promise(clearPendingAccessRequest(link.id), {
          loading: 'Canceling request...',
          success: 'Access request canceled.',
          error: 'Failed to cancel request.'
        })
    };
  }
  return {
    label: 'Request Full Access',
    iconClass: 'icon-key-bold',
    onClick: () =>
      link.isDisabledBySenior
        ? toast.warning('You cannot request access while the connection is disabled.')
        : toast.promise(requestFullAccess(link.id), {
            loading: 'Sending request...',
            success: `Access request sent to ${seniorNameOf(link)}.`,
            error: 'Failed to send request. Please try again.'
          })
  };
}
