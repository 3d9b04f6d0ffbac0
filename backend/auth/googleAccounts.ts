// Google accounts for a machine without Google: the app shows a chooser of these, then makes the real credential call.
//
//   GET  /__local/google-accounts                  -> [{ id, email, name, picture?, idToken }]
//   POST /__local/google-accounts {email, name?}   -> the account; a known address answers the account that has it
//
//   await signInWithCredential(auth, GoogleAuthProvider.credential(account.idToken));
import { randomInt } from 'node:crypto';
import { type Handler, HttpError, readJson, sendJson } from '../http.ts';
import type { Journal } from '../journal.ts';
import { normalizeEmail } from './accounts.ts';
import { createTokens, nowInSeconds } from './tokens.ts';

export type GoogleAccount = { id: string; email: string; name: string; picture?: string };

export type GoogleAccounts = {
  add(email: string, name: string): GoogleAccount;
  /** Whose id token it is; undefined when it was not made here. */
  read(idToken: string): GoogleAccount | undefined;
};

export function createGoogleAccounts(journal: Journal, secret: string): GoogleAccounts & Handler {
  const tokens = createTokens(secret);
  const accounts = new Map<string, GoogleAccount>();
  const put = (account: GoogleAccount) => void accounts.set(account.id, account);
  const save = journal.section<GoogleAccount>('googleAccounts', { state: () => accounts.values(), apply: put });
  const withToken = (account: GoogleAccount) => ({
    ...account,
    idToken: tokens.sign({ aud: 'google', sub: account.id, exp: nowInSeconds() + 3600 })
  });

  function add(email: string, name: string): GoogleAccount {
    const known = [...accounts.values()].find((account) => account.email === normalizeEmail(email));
    if (known) return known;
    const id = `1${Array.from({ length: 20 }, () => randomInt(10)).join('')}`;
    const account = { id, email: normalizeEmail(email), name };
    save(account);
    put(account);
    return account;
  }
  if (!accounts.size) add('grace@example.com', 'Grace'); // A chooser with nobody to choose explains nothing.

  return {
    add,
    read(idToken) {
      const payload = tokens.read(idToken);
      return payload?.aud === 'google' ? accounts.get(payload.sub as string) : undefined;
    },
    async handle(request, response, { pathname }) {
      if (pathname !== '/__local/google-accounts') return false;
      if (request.method === 'GET') return sendJson(response, 200, [...accounts.values()].map(withToken));
      const { email, name } = await readJson(request);
      if (typeof email !== 'string' || !email.includes('@')) throw new HttpError(400, 'Give an e-mail address.');
      return sendJson(
        response,
        200,
        withToken(add(email, typeof name === 'string' && name ? name : email.split('@')[0]!))
      );
    }
  };
}
