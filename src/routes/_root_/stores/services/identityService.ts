import type { ConfirmationResult, RecaptchaVerifier as PhoneCheck, User as Identity } from 'firebase/auth';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { hasBackend, loadAuth } from './backend.ts';
import { handedIn } from './handedIn.ts';
import { inTime } from './inTime.ts';
import { whenLoaded } from './listen.ts';
import type { User } from '../records/types.ts';

/*
 * Who is signed in, and the ways to prove it. A TV signs in anonymously, which makes nobody a member: an anonymous
 * identity counts as none.
 */

export type { ConfirmationResult, Identity, PhoneCheck };

const clientError = errorReporter('_root_/stores/identity');

async function openAuth() {
  const service = await loadAuth();
  if (!service) throw new Error('Signing in is not possible in this version of the app.');
  return service;
}

const memberOf = (identity: Identity | null | undefined) => (identity && !identity.isAnonymous ? identity : null);

/** Follows the signed-in identity. The first report comes as soon as the stored session has been read. */
export function listenToIdentity(onIdentity: (identity: Identity | null) => void): () => void {
  return whenLoaded(loadAuth, ({ auth, onAuthStateChanged }) =>
    onAuthStateChanged(auth, (identity) => onIdentity(memberOf(identity)))
  );
}

/** The signed-in identity, once the stored session has been read. */
export async function getIdentity(): Promise<Identity | null> {
  if (!hasBackend) return null;
  const { auth } = await openAuth();
  await auth.authStateReady();
  return memberOf(auth.currentUser);
}

/** What the stores keep of an identity. */
export function toUser({ uid, email, displayName, phoneNumber, photoURL, providerData }: Identity): User {
  const providers = providerData.map(({ providerId }) => ({ providerId }));
  return { uid, email, displayName, phoneNumber, photoURL, providerData: providers };
}

/** Proves to the backend who asks. Null when nobody is signed in. */
export async function getIdToken(isFresh = false): Promise<string | null> {
  return (await getIdentity())?.getIdToken(isFresh) ?? null;
}

/** Asks whether this sign-in still holds. If the service says no, the session ends and the listeners hear of it. */
export async function confirmSignIn(): Promise<void> {
  await getIdToken(true).catch(() => {}); // Without an answer nobody is signed out; the next connection asks again.
}

/** Ends the session on this device, without touching any store. */
export async function endSession(): Promise<void> {
  const service = await loadAuth();
  await service?.signOut(service.auth);
}

export async function signInWithEmail(email: string, password: string): Promise<Identity> {
  const { auth, signInWithEmailAndPassword } = await openAuth();
  return (await signInWithEmailAndPassword(auth, email, password)).user;
}

export async function registerWithEmail(name: string, email: string, password: string): Promise<Identity> {
  const { auth, createUserWithEmailAndPassword } = await openAuth();
  const { user } = await createUserWithEmailAndPassword(auth, email, password);
  await nameNewAccount(user, name);
  return user;
}

/** The account exists already: a name that fails to reach it must not look like a failed registration. */
export async function nameNewAccount(identity: Identity, name: string): Promise<void> {
  try {
    await setDisplayName(identity, name);
  } catch (error) {
    clientError(error, 'nameNewAccount', 'SET_DISPLAY_NAME');
  }
}

export async function setDisplayName(identity: Identity, displayName: string): Promise<void> {
  const { updateProfile } = await openAuth();
  await inTime(() => updateProfile(identity, { displayName }));
}

/** The check against robots that comes before every text message; `clear` removes it from the page. */
export async function createPhoneCheck(
  elementId: string,
  size: 'normal' | 'invisible',
  callbacks: { onSolved?: () => void; onExpired?: () => void } = {}
): Promise<PhoneCheck> {
  const { auth, RecaptchaVerifier } = await openAuth();
  return new RecaptchaVerifier(auth, elementId, {
    size,
    callback: callbacks.onSolved,
    'expired-callback': callbacks.onExpired
  });
}

/** Sends a code to the phone; `confirm` of the result takes it and signs in. */
export async function requestPhoneCode(phoneNumber: string, check: PhoneCheck): Promise<ConfirmationResult> {
  const { auth, signInWithPhoneNumber } = await openAuth();
  return signInWithPhoneNumber(auth, phoneNumber, check);
}

/** Sends a code with which the signed-in person proves once more who they are. */
export async function requestReauthenticationCode(phoneNumber: string, check: PhoneCheck): Promise<ConfirmationResult> {
  const { reauthenticateWithPhoneNumber } = await openAuth();
  return reauthenticateWithPhoneNumber(await requireIdentity(), phoneNumber, check);
}

async function requireIdentity(): Promise<Identity> {
  const identity = await getIdentity();
  if (!identity) throw new Error('NOT_AUTHENTICATED');
  return identity;
}

export async function reauthenticateWithPassword(email: string, password: string): Promise<void> {
  const { EmailAuthProvider, reauthenticateWithCredential } = await openAuth();
  const identity = await requireIdentity();
  await inTime(() => reauthenticateWithCredential(identity, EmailAuthProvider.credential(email, password)));
}

/** The new password counts only after the old one was right. */
export async function changePassword(email: string, oldPassword: string, newPassword: string): Promise<void> {
  await reauthenticateWithPassword(email, oldPassword);
  const { updatePassword } = await openAuth();
  const identity = await requireIdentity();
  await inTime(() => updatePassword(identity, newPassword));
  // The new password has ended all other sign-ins, that of the native alarms too.
  void handedIn.relayAuthTokenToNative();
}
