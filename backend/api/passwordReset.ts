// A forgotten password: a PIN by e-mail, a token for the right PIN, a new password for the token.
import { randomBytes, randomInt } from 'node:crypto';
import { normalizeEmail } from '../auth/accounts.ts';
import type { Context } from '../context.ts';
import { type Endpoints, HttpError, textOf } from '../http.ts';

const minute = 60_000;
const pinLifetime = 10 * minute;
const triesPerPin = 5;
const pinsPerHour = 5;

type Reset = { sentAt: number[]; pin: string; validUntil: number; tries: number };

export function passwordResetEndpoints({ accounts, clock, outbox }: Context): Endpoints {
  const resets = new Map<string, Reset>();
  const tokens = new Map<string, { uid: string; validUntil: number }>();
  const now = () => clock.now().getTime();

  return {
    'POST /api/tovira/request-password-otp'({ email }) {
      if (typeof email !== 'string' || !email.includes('@')) throw new HttpError(400, 'Enter an e-mail address.');
      const address = normalizeEmail(email);
      const sentAt = (resets.get(address)?.sentAt ?? []).filter((time) => time > now() - 60 * minute);
      if (sentAt.length >= pinsPerHour) throw new HttpError(429, 'Too many PINs were requested. Try again in an hour.');
      const pin = String(randomInt(1_000_000)).padStart(6, '0');
      resets.set(address, { sentAt: [...sentAt, now()], pin, validUntil: now() + pinLifetime, tries: triesPerPin });
      // Nothing else differs for an unknown address: a stranger must not learn who has an account here.
      if (!accounts.find('email', address)) return;
      outbox.send({
        channel: 'email',
        to: address,
        text: `Your PIN for a new password is ${pin}. It is valid for 10 minutes.`,
        code: pin
      });
    },

    'POST /api/tovira/verify-password-otp'({ email, pin }) {
      const address = normalizeEmail(textOf(email));
      const [reset, account] = [resets.get(address), accounts.find('email', address)];
      const isRight = account && reset && reset.tries-- > 0 && reset.validUntil > now() && reset.pin === pin;
      if (!isRight) throw new HttpError(400, 'The PIN entered is incorrect or has expired.');
      reset.tries = 0;
      const resetToken = randomBytes(32).toString('base64url');
      tokens.set(resetToken, { uid: account.uid, validUntil: now() + pinLifetime });
      return { resetToken };
    },

    async 'POST /api/tovira/submit-new-password'({ token, newPassword }) {
      const reset = tokens.get(textOf(token));
      if (!reset || reset.validUntil <= now()) throw new HttpError(400, 'This link has expired. Request a new PIN.');
      if (typeof newPassword !== 'string' || newPassword.length < 6) {
        throw new HttpError(400, 'Password must be at least 6 characters');
      }
      tokens.delete(textOf(token));
      await accounts.setPassword(reset.uid, newPassword);
      // The PIN came to that address. For one without proof, the next sign-in with Google would void this password.
      accounts.change(reset.uid, { emailVerified: true });
    }
  };
}
