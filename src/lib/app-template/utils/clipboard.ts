import { getStringBody } from '#lib/multi/stores/string.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { Essentials } from '../plugins/essentials.ts';
import { showConfirmation } from './toast.ts';

interface CopyOptions {
  /** What was copied, for the message: "Copied link code to clipboard." */
  subject?: string;
  /** No message. */
  silent?: boolean;
}

const write = (text: string) =>
  isNative ? Essentials.writeClipboardText({ text }) : navigator.clipboard.writeText(text);

const read = async () =>
  isNative ? (await Essentials.readClipboardText()).value : await navigator.clipboard.readText();

/** Copies a text and says so. Tells whether it worked; where copying isn't allowed, nothing is shown. */
export async function copyToClipboard(text: string, { subject, silent = false }: CopyOptions = {}): Promise<boolean> {
  try {
    await write(text);
    if (silent) return true;
    const message = subject
      ? getStringBody('SHARED.COMMON.CLIPBOARD.copy_target_success', [['[TARGET]', subject]])
      : getStringBody('SHARED.COMMON.CLIPBOARD.copy_success');
    await showConfirmation(message);
    return true;
  } catch {
    return false; // Refused by the user or the browser; the caller decides what to say.
  }
}

/** Copies the string key of a text on the screen, for whoever maintains the texts. */
export async function copyKeyToClipboard(fullKey: string): Promise<boolean> {
  try {
    await write(fullKey);
    await showConfirmation(`Copied key '${fullKey}' to clipboard.`);
    return true;
  } catch {
    return false; // As above.
  }
}

/** The text on the clipboard; empty when there is none or reading isn't allowed. */
export async function readFromClipboard(): Promise<string> {
  try {
    const text = await read();
    await showConfirmation(getStringBody('SHARED.COMMON.CLIPBOARD.paste_success'));
    return text || '';
  } catch {
    return ''; // As above.
  }
}

/** Hands a person's link code on: `role` says who shares it, a senior or a caregiver. */
export async function shareConnectionCode(code: string, name: string, role: 'senior' | 'caregiver'): Promise<void> {
  const isSenior = role === 'senior';
  const place = isSenior ? 'Dashboard → Add Senior' : 'Care → Add Caregiver';
  const outcome = isSenior
    ? 'Once entered, you will have access to manage my care and reminders.'
    : 'Once entered, I will be able to help manage your care and reminders.';
  const text =
    'Hi! Here is the connection code you requested to link our Tovira accounts. ' +
    `Simply open your app, go to "${place}", and enter the code below:\n\n${code}\n\n${outcome}`;
  try {
    return await navigator.share({ title: `Your Tovira Connection Code for ${name || 'me'}`, text });
  } catch (error) {
    if (error instanceof Error && error.name === 'AbortError') return; // Closed without sharing.
  }
  // No share sheet here, or it failed.
  await copyToClipboard(
    `Here is my Tovira connection code: ${code}\nYou can enter it in your app now to link our accounts!`
  );
}
