import { randomBytes } from 'node:crypto';
import type { Clock } from '../clock.ts';
import type { Handler } from '../http.ts';
import type { Journal } from '../journal.ts';
import type { Outbox } from '../local/outbox.ts';
import { type Accounts, createAccounts } from './accounts.ts';
import { createGoogleAccounts, type GoogleAccounts } from './googleAccounts.ts';
import { createIdentity } from './identity.ts';

/** The key that tokens are signed with; it stays with the data, so that a restart signs nobody out. */
function keepSecret(journal: Journal): string {
  let secret = '';
  const save = journal.section<string>('secret', {
    state: () => [secret],
    apply: (stored) => void (secret = stored)
  });
  if (!secret) {
    secret = randomBytes(32).toString('base64url');
    save(secret);
  }
  return secret;
}

export function createAuth(options: { journal: Journal; projectId: string; clock: Clock; outbox: Outbox }): {
  accounts: Accounts;
  googleAccounts: GoogleAccounts;
  handlers: Handler[];
} {
  const { journal, projectId, clock, outbox } = options;
  const secret = keepSecret(journal);
  const accounts = createAccounts(journal, projectId, secret);
  const googleAccounts = createGoogleAccounts(journal, secret);
  return {
    accounts,
    googleAccounts,
    handlers: [createIdentity({ accounts, googleAccounts, clock, outbox }), googleAccounts]
  };
}
