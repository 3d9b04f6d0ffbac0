import { get } from 'svelte/store';
import { followedSeniorId, user } from '../records/declarations.ts';
import { endSessionOfPerson } from '../records/session.ts';
import { syncRoutines } from '../routines/routines.ts';
import { listenToIdentity } from '../services/identityService.ts';
import { syncUserProfile } from './liveProfiles.ts';

/**
 * Keeps profile and routines live from the moment the stored session is confirmed, while the code of the services is
 * still on its way. Returns the function to call as they take over.
 */
export function syncFirstRecords(): () => void {
  const storedUid = get(user)?.uid;
  let stopProfile = () => {};
  let stopRoutines = () => {};
  let stopFollowing = () => {};
  function stopListening(): void {
    stopProfile();
    stopRoutines();
    stopProfile = stopRoutines = () => {};
  }

  const stopWatching = listenToIdentity((identity) => {
    stopFollowing();
    stopListening();
    const uid = get(user)?.uid;
    // A session that has ended takes its records along at once, unless another tab has brought the next person's.
    if (!identity && (!uid || uid === storedUid)) endSessionOfPerson();
    // Whatever else follows is for the services to deal with.
    if (!identity || identity.uid !== uid) return;
    stopProfile = syncUserProfile(identity.uid);
    stopFollowing = followedSeniorId.subscribe((seniorId) => {
      stopRoutines();
      stopRoutines = seniorId ? syncRoutines(seniorId) : () => {};
    });
  });

  return () => {
    stopWatching();
    stopFollowing();
    // A moment later, when they have asked the same: the database then hands them its answers without asking again.
    setTimeout(stopListening);
  };
}
