// The identity service as the Firebase SDK speaks to it: registration, every way of signing in, and refreshed tokens.
import { randomInt, randomUUID } from 'node:crypto';
import type { Clock } from '../clock.ts';
import { type Handler, HttpError, readBody, readJson, sendJson, textOf } from '../http.ts';
import type { Outbox } from '../local/outbox.ts';
import { type Account, type Accounts, normalizeEmail } from './accounts.ts';
import type { GoogleAccounts } from './googleAccounts.ts';
import { hashPassword, isPassword } from './passwords.ts';
import { nowInSeconds } from './tokens.ts';

type Body = Record<string, unknown>;
type Call = (body: Body) => unknown;

/** The app learns what went wrong from the code alone: 'EMAIL_EXISTS' becomes 'auth/email-already-in-use'. */
class IdentityError extends HttpError {
  constructor(code: string, explanation?: string) {
    super(400, explanation ? `${code} : ${explanation}` : code);
  }
}

/** Changes to how somebody signs in ask for a sign-in within this many seconds. */
const recentLogin = 5 * 60;
const codeLifetime = 10 * 60_000;
const maxWrongCodes = 5;

const text = (body: Body, field: string) => textOf(body[field]);

function checkedEmail(body: Body): string {
  const email = normalizeEmail(text(body, 'email'));
  if (!email) throw new IdentityError('MISSING_EMAIL');
  if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) throw new IdentityError('INVALID_EMAIL');
  return email;
}

function checkedNewPassword(body: Body): string {
  const password = text(body, 'password');
  if (!password) throw new IdentityError('MISSING_PASSWORD');
  if (password.length < 6) throw new IdentityError('WEAK_PASSWORD', 'Password should be at least 6 characters');
  return password;
}

/** The account as the SDK reads it. */
function userRecord(account: Account) {
  const { uid, email, phoneNumber, google, password, displayName, photoUrl, createdAt, lastLoginAt } = account;
  const shared = { displayName, photoUrl };
  return {
    localId: uid,
    email,
    emailVerified: !!account.emailVerified,
    displayName,
    photoUrl,
    phoneNumber,
    createdAt: `${createdAt}`,
    lastLoginAt: `${lastLoginAt}`,
    // The SDK takes an account without this for an anonymous one; nobody needs the real hash.
    passwordHash: password && 'hidden',
    providerUserInfo: [
      password && { providerId: 'password', rawId: email, federatedId: email, email, ...shared },
      phoneNumber && { providerId: 'phone', rawId: phoneNumber, phoneNumber },
      google && { providerId: 'google.com', rawId: google.id, federatedId: google.id, email: google.email, ...shared }
    ].filter(Boolean)
  };
}

export function createIdentity(options: {
  accounts: Accounts;
  googleAccounts: GoogleAccounts;
  clock: Clock;
  outbox: Outbox;
}): Handler {
  const { accounts, googleAccounts, clock, outbox } = options;
  const sentCodes = new Map<string, { phoneNumber: string; code: string; until: number; wrong: number }>();

  function signIn(account: Account, provider: string) {
    const { uid, email, displayName } = accounts.change(account.uid, { lastLoginAt: Date.now() });
    return { localId: uid, email, displayName, ...accounts.session(uid, provider) };
  }

  function signedIn(body: Body) {
    const claims = accounts.readIdToken(text(body, 'idToken'));
    const account = claims && accounts.get(claims.sub as string);
    if (!account) throw new IdentityError('INVALID_ID_TOKEN');
    const provider = (claims.firebase as { sign_in_provider: string }).sign_in_provider;
    // Any id token can be had as a custom one, so that proves nothing anew.
    const isRecent = provider !== 'custom' && nowInSeconds() - (claims.auth_time as number) < recentLogin;
    return { account, provider, isRecent, signInId: claims.signInId as string };
  }

  const calls: Record<string, Call> = {
    async signUp(body) {
      if (!body.email && !body.password) return { ...signIn(accounts.create({}), 'anonymous'), isNewUser: true };
      const email = checkedEmail(body);
      const password = await hashPassword(checkedNewPassword(body));
      if (accounts.find('email', email)) throw new IdentityError('EMAIL_EXISTS');
      return signIn(accounts.create({ email, password }), 'password');
    },

    async signInWithPassword(body) {
      const account = accounts.find('email', checkedEmail(body));
      const password = text(body, 'password');
      if (!password) throw new IdentityError('MISSING_PASSWORD');
      if (!account?.password || !(await isPassword(password, account.password))) {
        throw new IdentityError('INVALID_LOGIN_CREDENTIALS');
      }
      return { ...signIn(account, 'password'), registered: true };
    },

    sendVerificationCode(body) {
      const phoneNumber = text(body, 'phoneNumber').replace(/[\s()-]/g, '');
      if (!phoneNumber) throw new IdentityError('MISSING_PHONE_NUMBER');
      if (!/^\+[1-9]\d{6,14}$/.test(phoneNumber)) throw new IdentityError('INVALID_PHONE_NUMBER', 'Invalid format.');
      const sessionInfo = randomUUID();
      const code = `${randomInt(1_000_000)}`.padStart(6, '0');
      sentCodes.set(sessionInfo, { phoneNumber, code, until: clock.now().getTime() + codeLifetime, wrong: 0 });
      outbox.send({ channel: 'sms', to: phoneNumber, text: `${code} is your verification code.`, code });
      return { sessionInfo };
    },

    signInWithPhoneNumber(body) {
      const sent = sentCodes.get(text(body, 'sessionInfo'));
      if (!sent) throw new IdentityError('INVALID_SESSION_INFO');
      if (sent.until < clock.now().getTime()) throw new IdentityError('SESSION_EXPIRED');
      if (sent.wrong >= maxWrongCodes) throw new IdentityError('TOO_MANY_ATTEMPTS_TRY_LATER');
      if (!body.code) throw new IdentityError('MISSING_CODE');
      if (sent.code !== body.code) {
        sent.wrong++;
        throw new IdentityError('INVALID_CODE');
      }
      const { phoneNumber } = sent;
      const known = accounts.find('phoneNumber', phoneNumber);
      if (!known && body.operation === 'REAUTH') throw new IdentityError('USER_NOT_FOUND');
      sentCodes.delete(text(body, 'sessionInfo'));
      const session = signIn(known ?? accounts.create({ phoneNumber }), 'phone');
      return { ...session, phoneNumber, isNewUser: !known };
    },

    signInWithIdp(body) {
      const credential = new URLSearchParams(text(body, 'postBody'));
      const providerId = credential.get('providerId');
      if (providerId !== 'google.com')
        throw new IdentityError('OPERATION_NOT_ALLOWED', `No sign-in with ${providerId}.`);
      const person = googleAccounts.read(credential.get('id_token') ?? '');
      if (!person) {
        throw new IdentityError('INVALID_IDP_RESPONSE', 'Take the id token from GET /__local/google-accounts.');
      }
      const { id, name, picture } = person;
      const email = normalizeEmail(person.email);
      const byEmail = accounts.find('email', email);
      const known = accounts.find('googleId', id) ?? byEmail;
      if (!known && body.autoCreate === false) throw new IdentityError('USER_NOT_FOUND');
      const account = known ?? accounts.create({ displayName: name, photoUrl: picture });
      // Whoever registered this address without ever proving that it is theirs must not share the owner's account.
      const isUnproven = account.email === email && !account.emailVerified;
      if (isUnproven) accounts.endSignIns(account.uid);
      const linked = accounts.change(account.uid, {
        google: { id, email },
        email: account.email ?? (byEmail ? undefined : email),
        emailVerified: account.emailVerified || !account.email || account.email === email,
        displayName: account.displayName ?? name,
        photoUrl: account.photoUrl ?? picture,
        password: isUnproven ? undefined : account.password
      });
      const rawUserInfo = JSON.stringify({ id, email, name, picture, verified_email: true });
      const session = signIn(linked, 'google.com');
      return { ...session, providerId, federatedId: id, photoUrl: picture, rawUserInfo, isNewUser: !known };
    },

    signInWithCustomToken(body) {
      const account = accounts.get(accounts.readCustomToken(text(body, 'token')) ?? '');
      if (!account) throw new IdentityError('INVALID_CUSTOM_TOKEN');
      return { ...signIn(account, 'custom'), isNewUser: false };
    },

    lookup: (body) => ({ users: [userRecord(signedIn(body).account)] }),

    async update(body) {
      const { account, provider, isRecent, signInId } = signedIn(body);
      const { uid } = account;
      const { displayName, photoUrl } = body as Partial<Account>;
      if ([displayName, photoUrl].some((value) => typeof (value ?? '') !== 'string'))
        throw new IdentityError('INVALID_PROFILE_ATTRIBUTE');
      if (body.password !== undefined) {
        if (!isRecent) throw new IdentityError('CREDENTIAL_TOO_OLD_LOGIN_AGAIN');
        await accounts.setPassword(uid, checkedNewPassword(body), signInId);
      }
      if (displayName !== undefined || photoUrl !== undefined) {
        accounts.change(uid, {
          displayName: displayName ?? account.displayName,
          photoUrl: photoUrl ?? account.photoUrl
        });
      }
      return {
        ...userRecord(accounts.get(uid)!),
        ...(body.password !== undefined ? accounts.session(uid, provider) : undefined)
      };
    }
  };

  async function refresh(form: URLSearchParams) {
    const { account, session } = accounts.refresh(form.get('refresh_token') ?? '') ?? {};
    if (!account || !session) throw new IdentityError('TOKEN_EXPIRED');
    const { idToken, refreshToken, expiresIn } = session;
    return {
      access_token: idToken,
      id_token: idToken,
      refresh_token: refreshToken,
      expires_in: expiresIn,
      token_type: 'Bearer',
      user_id: account.uid
    };
  }

  return {
    async handle(request, response, { pathname }) {
      if (pathname === '/securetoken.googleapis.com/v1/token') {
        return sendJson(response, 200, await refresh(new URLSearchParams((await readBody(request)).toString())));
      }
      const name = /^\/identitytoolkit\.googleapis\.com\/v\d\/(?:accounts:)?(\w+)$/.exec(pathname)?.[1];
      if (!name) return false;
      // The SDK checks that somebody is no robot; here it solves its own mock check and only wants to see keys.
      if (name === 'recaptchaParams') return sendJson(response, 200, { recaptchaSiteKey: 'local' });
      if (name === 'recaptchaConfig') {
        return sendJson(response, 200, { recaptchaKey: 'projects/p/keys/local', recaptchaEnforcementState: [] });
      }
      if (!Object.hasOwn(calls, name)) throw new HttpError(404, `The identity service has no call "${name}".`);
      return sendJson(response, 200, await calls[name]!(await readJson(request)));
    }
  };
}
