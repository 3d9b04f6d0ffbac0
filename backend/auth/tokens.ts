// Signed texts that say who somebody is: id tokens, refresh tokens and custom tokens.
import { createHmac, randomUUID, timingSafeEqual } from 'node:crypto';

export type Payload = Record<string, unknown> & { exp?: number };

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url');
const header = encode({ alg: 'HS256', typ: 'JWT' });

/** Seconds of the machine's own time: a moved care clock must sign nobody out. */
export const nowInSeconds = () => Math.floor(Date.now() / 1000);

export type Tokens = {
  sign(payload: Payload): string;
  /** What the token says; undefined when it is forged, spoilt or out of date. */
  read(token: string): Payload | undefined;
};

export function createTokens(secret: string): Tokens {
  const signature = (text: string) => createHmac('sha256', secret).update(text).digest();
  return {
    sign(payload) {
      // The SDK tells sessions apart by their tokens, so two of the same second must differ.
      const text = `${header}.${encode({ ...payload, jti: randomUUID() })}`;
      return `${text}.${signature(text).toString('base64url')}`;
    },
    read(token) {
      const parts = token.split('.');
      if (parts.length !== 3 || parts[0] !== header) return undefined;
      const given = Buffer.from(parts[2]!, 'base64url');
      const expected = signature(`${parts[0]}.${parts[1]}`);
      if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined;
      const payload = JSON.parse(Buffer.from(parts[1]!, 'base64url').toString()) as Payload;
      return payload.exp !== undefined && payload.exp <= nowInSeconds() ? undefined : payload;
    }
  };
}
