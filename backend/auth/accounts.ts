// The people who can sign in, and the tokens that prove it.
import { randomInt } from 'node:crypto';
import type { User } from './user.ts';
import type { Journal } from '../journal.ts';
import { hashPassword, type PasswordHash } from './passwords.ts';
import { createTokens, nowInSeconds, type Payload } from './tokens.ts';

export type Account = {
  uid: string;
  createdAt: number;
  lastLoginAt: number;
  /** Counts password changes: refresh tokens from before one are void. */
  generation: number;
  email?: string;
  emailVerified?: boolean;
  phoneNumber?: string;
  displayName?: string;
  photoUrl?: string;
  password?: PasswordHash;
  google?: { id: string; email: string };
};

export type Session = { idToken: string; refreshToken: string; expiresIn: string };

export type Accounts = {
  get(uid: string): Account | undefined;
  find(field: 'email' | 'phoneNumber' | 'googleId', value: string): Account | undefined;
  create(fields: Partial<Account>): Account;
  change(uid: string, fields: Partial<Account>): Account;
  /** Ends every session but those begun afterwards. */
  setPassword(uid: string, password: string): Promise<Account>;
  /** Signs in a device that cannot ask for a password itself; good for an hour. */
  customToken(uid: string): string;
  readCustomToken(token: string): string | undefined;
  session(uid: string, provider: string, authTime?: number): Session;
  refresh(refreshToken: string): { account: Account; session: Session } | undefined;
  /** The claims of a valid id token whose account still exists. */
  readIdToken(token: string): Payload | undefined;
  verifyToken(token: string | undefined): User | undefined;
};

export const normalizeEmail = (email: string) => email.trim().toLowerCase();

const hour = 3600;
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

  function idClaims(account: Account, provider: string, authTime: number): Payload {
    const { uid, email, phoneNumber, google } = account;
    return {
      iss: `https://securetoken.google.com/${projectId}`,
      aud: projectId,
      sub: uid,
      user_id: uid,
      auth_time: authTime,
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
    async setPassword(uid, password) {
      const hash = await hashPassword(password);
      return self.change(uid, { password: hash, generation: accounts.get(uid)!.generation + 1 });
    },
    customToken: (uid) => tokens.sign({ aud: 'custom', sub: uid, exp: nowInSeconds() + hour }),
    readCustomToken(token) {
      const payload = tokens.read(token);
      return payload?.aud === 'custom' ? (payload.sub as string) : undefined;
    },
    session(uid, provider, authTime = nowInSeconds()) {
      const account = accounts.get(uid)!;
      return {
        idToken: tokens.sign(idClaims(account, provider, authTime)),
        refreshToken: tokens.sign({ aud: 'refresh', sub: uid, provider, authTime, generation: account.generation }),
        expiresIn: `${hour}`
      };
    },
    refresh(refreshToken) {
      const payload = tokens.read(refreshToken);
      const account = payload?.aud === 'refresh' ? accounts.get(payload.sub as string) : undefined;
      if (!payload || !account || account.generation !== payload.generation) return undefined;
      return { account, session: self.session(account.uid, payload.provider as string, payload.authTime as number) };
    },
    readIdToken(token) {
      const payload = tokens.read(token);
      return payload?.aud === projectId && accounts.has(payload.sub as string) ? payload : undefined;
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
