import { md5 } from '@noble/hashes/legacy.js';
import { concatBytes } from '@noble/hashes/utils.js';

/**
 * Reads a text that OpenSSL encrypted with a passphrase (AES-256-CBC, salted, key derived with one round of MD5) and
 * that stands for a JSON value.
 */
export async function decryptJson(text: string, passphrase: string): Promise<unknown> {
  const bytes = Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
  // The first 8 bytes say "Salted__".
  const secret = concatBytes(new TextEncoder().encode(passphrase), bytes.subarray(8, 16));
  let block = new Uint8Array();
  let derived = new Uint8Array();
  while (derived.length < 48) {
    block = Uint8Array.from(md5(concatBytes(block, secret)));
    derived = Uint8Array.from(concatBytes(derived, block));
  }
  const key = await crypto.subtle.importKey('raw', derived.subarray(0, 32), 'AES-CBC', false, ['decrypt']);
  const plain = await crypto.subtle.decrypt({ name: 'AES-CBC', iv: derived.subarray(32, 48) }, key, bytes.subarray(16));
  return JSON.parse(new TextDecoder().decode(plain));
}
