import { ClientError } from '#lib/multi/utils/clientError.ts';
import { isBareStatus } from '#lib/multi/utils/http.ts';
import { escapeMarkup } from '#ui/texts/formattedText.ts';
import { openDialog } from '../dialogs/globalDialog.svelte.ts';

/** What people read about a failure. */
export interface Explanation {
  /** Of the error dialog; without one, only the field says what is wrong. */
  title?: string;
  /** Without one, the failure's own message; `fallback` when it has none. */
  description?: string;
  fallback?: string;
  problem?: [field: string, message: string];
}

/** By the codes of the identity service; `other` stands for the rest. */
export type Failures = Record<string, Explanation> & { other: Explanation };

const findOriginal = (error: unknown) => (error instanceof ClientError ? error.originalError : error);

/** The identity service's word for what went wrong; `error` is what an operation threw, reported already or not. */
export function findErrorCode(error: unknown): string {
  if (!navigator.onLine) return 'auth/network-request-failed';
  return (findOriginal(error) as { code?: string }).code ?? '';
}

export function explainFailure(error: unknown, failures: Failures): Explanation {
  const code = findErrorCode(error);
  const message = isBareStatus(findOriginal(error)) ? '' : (error as Error).message;
  const found = (Object.hasOwn(failures, code) && failures[code]) || failures.other;
  return { ...found, description: found.description || escapeMarkup(message || found.fallback) };
}

export function showFailure({ title, description }: Explanation): void {
  if (title) openDialog('controlDialogError', { icon: 'tovira-icon-error', title, description });
}
