// The people who can sign in, and the tokens that prove it.
import { randomInt, randomUUID } from 'node:crypto';
import type { User } from './user.ts';
import type { Journal } from '../journal.ts';
import { hashPassword, type PasswordHash } from './passwords.ts';
import { createTokens, nowInSeconds, type Payload } from './tokens.ts';

export type Account = {
  uid: string;
  createdAt: number;
  lastLoginAt: number;
  /** Counts how often all sign-ins were ended: every token from before is void. */
  generation: number;
  /** The sign-in that changed the password, and until when its device may still be changing over to its new tokens. */
  handover?: { signInId: string; until: number };
  email?: string;
  emailVerified?: boolean;
  phoneNumber?: string;
  displayName?: string;
  photoUrl?: string;
  password?: PasswordHash;
  google?: { id: string; email: string };
};

export type Session = { idToken: string; refreshToken: string; expiresIn: string };

/** One proof of who somebody is. Refreshed tokens still belong to it. */
type SignIn = { id: string; authTime: number };

export type Accounts = {
  get(uid: string): Account | undefined;
  find(field: 'email' | 'phoneNumber' | 'googleId', value: string): Account | undefined;
  create(fields: Partial<Account>): Account;
  change(uid: string, fields: Partial<Account>): Account;
  /** Ends every sign-in; the one that makes the change gets the time to take its new tokens. */
  setPassword(uid: string, password: string, signInId?: string): Promise<Account>;
  endSignIns(uid: string): void;
  /** For connections that stay open: whether the sign-in with which one began was ended since. */
  hasEnded(user: User): boolean;
  /** Signs in a device that cannot ask for a password itself; good for an hour. */
  customToken(uid: string): string;
  readCustomToken(token: string): string | undefined;
  session(uid: string, provider: string, signIn?: SignIn): Session;
  refresh(refreshToken: string): { account: Account; session: Session } | undefined;
  /** The claims of a valid id token whose sign-in was not ended. */
  readIdToken(token: string): Payload | undefined;
  verifyToken(token: string | undefined): User | undefined;
};

export const normalizeEmail = (email: string) => email.trim().toLowerCase();

const hour = 3600;
/** Other tabs of that browser get the new tokens from its storage, where a hidden one looks only once a minute. */
const handoverTime = 2 * 60;
const letters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';

/** Letters and digits only: ids are joined with other signs elsewhere. */
const newUid = () => Array.from({ length: 28 }, () => letters[randomInt(letters.length)]).join('');

/** The keys under which an account is found. */
function keysOf({ email, phoneNumber, google }: Account): string[] {
  return [
    email && `email:${email}`,
    phoneNumber && `phoneNumber:${phoneNumber}`,
    google && `googleId:${google.id}`
  ].filter((key) => key !== undefined);
}

export function createAccounts(journal: Journal, projectId: string, secret: string): Accounts {
  const tokens = createTokens(secret);
  const accounts = new Map<string, Account>();
  const uids = new Map<string, string>();

  function put(account: Account) {
    for (const key of keysOf(accounts.get(account.uid) ?? account)) uids.delete(key);
    accounts.set(account.uid, account);
    for (const key of keysOf(account)) uids.set(key, account.uid);
    return account;
  }
  const save = journal.section<Account>('accounts', { state: () => accounts.values(), apply: put });

  function keep(account: Account) {
    save(account);
    return put(account);
  }

  function idClaims(account: Account, provider: string, { id, authTime }: SignIn): Payload {
    const { uid, email, phoneNumber, google } = account;
    return {
      iss: `https://securetoken.google.com/${projectId}`,
      aud: projectId,
      sub: uid,
      user_id: uid,
      auth_time: authTime,
      signInId: id,
      generation: account.generation,
      iat: nowInSeconds(),
      exp: nowInSeconds() + hour,
      name: account.displayName,
      picture: account.photoUrl,
      email,
      email_verified: email ? !!account.emailVerified : undefined,
      phone_number: phoneNumber,
      firebase: {
        identities: {
          email: email && [email],
          phone: phoneNumber && [phoneNumber],
          'google.com': google && [google.id]
        },
        sign_in_provider: provider
      }
    };
  }

  const isCurrent = ({ sub, generation }: Payload) => accounts.get(sub as string)?.generation === (generation ?? 0);

  /** Only tokens from just before the change can be handed over. */
  function handoverFor({ sub, generation }: Payload) {
    const account = accounts.get(sub as string);
    const isOpen = account?.handover && account.handover.until > nowInSeconds();
    return isOpen && generation === account.generation - 1 ? account.handover : undefined;
  }

  function nextGeneration(uid: string, signInId?: string): Partial<Account> {
    const handover = signInId ? { signInId, until: nowInSeconds() + handoverTime } : undefined;
    return { generation: accounts.get(uid)!.generation + 1, handover };
  }

  const self: Accounts = {
    get: (uid) => accounts.get(uid),
    find: (field, value) => accounts.get(uids.get(`${field}:${value}`) ?? ''),
    create: (fields) =>
      keep({
        uid: newUid(),
        createdAt: Date.now(),
        lastLoginAt: Date.now(),
        generation: 0,
        ...fields
      }),
    change(uid, fields) {
      const account = accounts.get(uid);
      if (!account) throw new Error(`There is no account ${uid}.`);
      return keep({ ...account, ...fields });
    },
    async setPassword(uid, password, signInId) {
      const hash = await hashPassword(password);
      return self.change(uid, { password: hash, ...nextGeneration(uid, signInId) });
    },
    endSignIns: (uid) => void self.change(uid, nextGeneration(uid)),
    hasEnded: ({ claims }) => !isCurrent(claims) && !handoverFor(claims),
    customToken: (uid) =>
      tokens.sign({ aud: 'custom', sub: uid, generation: accounts.get(uid)!.generation, exp: nowInSeconds() + hour }),
    readCustomToken(token) {
      const payload = tokens.read(token);
      return payload?.aud === 'custom' && isCurrent(payload) ? (payload.sub as string) : undefined;
    },
    session(uid, provider, signIn = { id: randomUUID(), authTime: nowInSeconds() }) {
      const account = accounts.get(uid)!;
      return {
        idToken: tokens.sign(idClaims(account, provider, signIn)),
        refreshToken: tokens.sign({ aud: 'refresh', sub: uid, provider, ...signIn, generation: account.generation }),
        expiresIn: `${hour}`
      };
    },
    refresh(refreshToken) {
      const payload = tokens.read(refreshToken);
      const account = payload?.aud === 'refresh' ? accounts.get(payload.sub as string) : undefined;
      if (!payload || !account) return undefined;
      const {
        id = randomUUID(),
        authTime,
        provider
      } = payload as Partial<SignIn> & { authTime: number; provider: string };
      if (!isCurrent(payload) && handoverFor(payload)?.signInId !== id) return undefined;
      return { account, session: self.session(account.uid, provider, { id, authTime }) };
    },
    readIdToken(token) {
      const payload = tokens.read(token);
      return payload?.aud === projectId && isCurrent(payload) ? payload : undefined;
    },
    verifyToken(token) {
      const claims = token ? self.readIdToken(token) : undefined;
      if (!claims) return undefined;
      const { sign_in_provider: provider } = claims.firebase as { sign_in_provider: string };
      return { uid: claims.sub as string, provider, claims };
    }
  };
  return self;
}
