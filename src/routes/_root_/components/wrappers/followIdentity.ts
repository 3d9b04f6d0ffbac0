import { get } from 'svelte/store';
import { toast } from 'svelte-sonner';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import {
  backfillMilestones,
  logAnalyticsEvent,
  resumeOnboardingTimer,
  setAnalyticsUserId
} from '#stores/services/analytics.ts';
import { forwardTo } from '#navigation/navigationGate.ts';
import { getSignInMethod, resetAllUserState, signedOutPage } from '#stores/account/signInAndOut.ts';
import { isIdentityHere, isLoggingOut, pendingProfileDetails, user } from '#stores/records/declarations.ts';
import { getIdentity, listenToIdentity, toUser, type Identity } from '#stores/services/identityService.ts';
import { syncUserProfile } from '#stores/account/liveProfiles.ts';
import { checkAndCreateUserProfile, refreshSocialPhoto } from '#stores/account/profile.ts';
import { syncProfileLinks } from '#stores/links/liveLinks.ts';

const clientError = errorReporter('_root_/components/wrappers/WrapperAuth');

/** A changed photo at Google or Facebook is noticed without a new sign-in. */
async function refreshIdentity(): Promise<void> {
  try {
    await (await getIdentity())?.reload();
    const identity = await getIdentity();
    if (identity) await refreshSocialPhoto(identity);
  } catch {
    // The next round tries again.
  }
}

/** Everything that runs as long as one person is signed in. */
function serve(uid: string): () => void {
  const stops = [syncUserProfile(uid), syncProfileLinks(uid)];
  const refreshing = setInterval(() => void refreshIdentity(), 5 * timeUnits.MINUTE);
  return () => {
    clearInterval(refreshing);
    for (const stop of stops) stop();
  };
}

/**
 * Mirrors the signed-in identity into the stores and keeps its records live. Reports can overtake each other, so each has
 * a number, and an older one ends as soon as it sees a newer. Returns the stop function.
 */
export function followIdentity(): () => void {
  let latest = 0;
  let served: { uid: string; stop: () => void } | undefined;

  function stopServing(): void {
    served?.stop();
    served = undefined;
  }

  async function welcome(identity: Identity, report: number): Promise<void> {
    const { uid } = identity;
    const previous = get(user);
    user.set(toUser(identity));
    isIdentityHere.set(true);
    const isNewHere = served?.uid !== uid;
    if (isNewHere) {
      stopServing();
      // Somebody else was here, and nobody said that they left.
      if (previous && previous.uid !== uid) void resetAllUserState();
      served = { uid, stop: serve(uid) };
    }

    // The service reloads a stored session by itself. Once more, and the database would drop the line it just opened.
    const isStoredSession = report === 1 && previous?.uid === uid;
    if (!isStoredSession) await identity.reload().catch(() => {}); // Without a network the known identity serves.
    if (report !== latest) return;
    const details = get(pendingProfileDetails);
    pendingProfileDetails.set(null);
    // Reported there, and repeated until it succeeds.
    await checkAndCreateUserProfile(identity, details).catch(() => {});
    if (report !== latest) return;
    void setAnalyticsUserId(uid);
    if (isNewHere) {
      const method = getSignInMethod(toUser(identity));
      void logAnalyticsEvent('login', { method: method === 'unknown' ? 'email' : method });
    }
    void backfillMilestones(uid);
    resumeOnboardingTimer();
  }

  function sayGoodbye(): void {
    // A visitor who is just registering keeps what was typed. Another tab that signs out empties the store before this one
    // hears of it.
    if (get(user) || served) {
      pendingProfileDetails.set(null);
      // Whoever asked for it reads it without the red.
      (get(isLoggingOut) ? toast : toast.error)('You have been signed out.');
    }
    isIdentityHere.set(false);
    user.set(null);
    stopServing();
    void setAnalyticsUserId(null);
    void resetAllUserState();
    window.dispatchEvent(new Event('tovira:logout'));
    if (location.pathname.startsWith('/app/')) forwardTo(signedOutPage);
  }

  const stopListening = listenToIdentity(async (identity) => {
    const report = ++latest;
    try {
      await (identity ? welcome(identity, report) : sayGoodbye());
    } catch (error) {
      clientError(error, 'onAuthStateChanged', 'ON_AUTH_STATE_CHANGED');
    }
  });

  return () => {
    latest++;
    stopListening();
    stopServing();
  };
}
