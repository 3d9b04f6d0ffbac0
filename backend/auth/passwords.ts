import { randomBytes, scrypt as scryptCallback, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

/** As slow as the defaults with a quarter of their memory, which the process would keep for good. */
const cost = { N: 2 ** 12, p: 4 };

const scrypt = (password: string, salt: Buffer) =>
  promisify<string, Buffer, number, typeof cost, Buffer>(scryptCallback)(password, salt, 32, cost);

export type PasswordHash = { salt: string; hash: string };

export async function hashPassword(password: string): Promise<PasswordHash> {
  const salt = randomBytes(16);
  return { salt: salt.toString('base64'), hash: (await scrypt(password, salt)).toString('base64') };
}

export async function isPassword(password: string, { salt, hash }: PasswordHash): Promise<boolean> {
  return timingSafeEqual(await scrypt(password, Buffer.from(salt, 'base64')), Buffer.from(hash, 'base64'));
}
