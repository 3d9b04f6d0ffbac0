import { PUBLIC_API_BUILD, PUBLIC_CLIENT_SECRET } from '$app/env/public';
import { eventBus } from '../stores/eventBus.ts';
import { getStringBody } from '../stores/string.ts';
import { errorReporter, getErrorMessage } from './clientError.ts';
import { ActionGroup, timeUnits } from './constants.ts';
import { toPlainData } from './plainData.ts';
import { isPageVisible, waitUntilVisible } from './visibility.ts';

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
type Parameters = Record<string, unknown>;

/** What every address of the maker's API answers. */
export interface Reply<Data> {
  data?: Data;
  errorDescription?: string;
}

const clientError = errorReporter('src/lib/multi/utils/http', { shouldSendLog: false });
const maxAttempts = 3;

/** The `timeout` of a request that a person waits for. */
export const formTimeout = 10 * timeUnits.SECOND;

/** A request failed: without a status there was no answer at all; with one, the answer was no. */
class RequestError extends Error {
  readonly facts: { errorCode: string; status?: number; statusText?: string };

  constructor(message: string, errorCode: string, response?: Response) {
    super(message);
    this.facts = response ? { errorCode, status: response.status, statusText: response.statusText } : { errorCode };
  }
}

/** The server failed without saying why: the message is a status code, which tells people nothing. */
export const isBareStatus = (error: unknown) => error instanceof RequestError && error.facts.errorCode === 'STATUS';

function noAnswer(cause: unknown): RequestError {
  const name = cause instanceof DOMException ? cause.name : '';
  if (name === 'TimeoutError') return new RequestError('The server took too long to answer.', 'TIMEOUT');
  if (name === 'AbortError') return new RequestError('Request aborted', 'ABORTED');
  return new RequestError('The server could not be reached.', 'NETWORK');
}

const hasBody = (method: Method) => method === 'POST' || method === 'PUT' || method === 'PATCH';

/** Fails with a plain error in the user's language when the device knows that it is offline. */
export function assertOnline(): void {
  if (typeof navigator === 'undefined' || navigator.onLine !== false) return;
  throw new Error(getStringBody('SHARED.HINTS.no_internet_connection'));
}

async function send<Data>(method: Method, address: string, parameters: Parameters, timeout: number) {
  const url = new URL(address);
  const options: RequestInit = { method, signal: timeout ? AbortSignal.timeout(timeout) : undefined };
  if (hasBody(method)) {
    options.headers = { 'content-type': 'application/json' };
    options.body = JSON.stringify(parameters);
  } else {
    for (const [name, value] of Object.entries(parameters)) {
      if (value !== undefined && value !== null) url.searchParams.set(name, String(value));
    }
  }

  const [response, text] = await fetch(url, options)
    .then(async (response) => [response, await response.text()] as const)
    .catch((cause) => {
      throw noAnswer(cause);
    });

  let reply: Reply<Data> | null = null;
  try {
    reply = text ? JSON.parse(text) : {};
  } catch {
    // Not from the API: a proxy's error page, or the sign-in page of a hotel's network.
  }
  if (reply?.errorDescription) throw new RequestError(reply.errorDescription, 'REFUSED', response);
  if (!response.ok) throw new RequestError(`Request failed with status code ${response.status}`, 'STATUS', response);
  if (!reply) throw new RequestError("The server's answer could not be read.", 'UNREADABLE', response);
  if (typeof reply.data === 'string' && reply.data.startsWith('U2F')) {
    try {
      const { decryptJson } = await import('./decrypt.ts');
      reply.data = (await decryptJson(reply.data, PUBLIC_CLIENT_SECRET)) as Data;
    } catch (error) {
      throw new RequestError(getErrorMessage(error), 'UNREADABLE', response);
    }
  }
  return reply;
}

function report(command: string, value: string, description: object): void {
  try {
    const text = JSON.stringify(description, null, 2);
    eventBus.emit('sendActionError', { group: ActionGroup.API_ERRORS, command, value, description: text });
  } catch {
    // The event bus has reported it, and the caller must learn of the request's failure, not of this one.
  }
}

/**
 * Calls the maker's API and returns the whole reply; the result is in its `data`. Waits for the page to be visible, and
 * repeats a request that got no answer because the page was hidden. `timeout` in milliseconds, 0 for none.
 */
export async function http<Data = unknown>(
  method: Method,
  address: string,
  parameters: Parameters = {},
  timeout: number = 30 * timeUnits.SECOND
): Promise<Reply<Data>> {
  const sent = { ...parameters, apiBuild: PUBLIC_API_BUILD };
  // A body may hold a password or a PIN: only what stands in an address is ever reported.
  const request = { method, url: address, ...(hasBody(method) ? {} : { payload: toPlainData(sent) }) };

  for (let attempt = 1; ; attempt++) {
    await waitUntilVisible();
    try {
      assertOnline();
      return await send<Data>(method, address, sent, timeout);
    } catch (error) {
      const facts = error instanceof RequestError ? error.facts : undefined;
      const wasAnswered = facts?.status !== undefined;
      if (facts && !wasAnswered) report(method, getErrorMessage(error), { ...request, errorCode: facts.errorCode });

      const failure = clientError(error, 'http', undefined, { params: { ...request, ...facts } });
      if (wasAnswered || isPageVisible() || attempt === maxAttempts) throw failure;

      report('BACKGROUND_REQUEST_RETRY', `Retrying http (Attempt ${attempt}/${maxAttempts})`, {
        ...request,
        attempt,
        maxRetries: maxAttempts,
        errorMessage: failure.message,
        reason: 'Request failed while tab was in the background. Retrying when visible.'
      });
    }
  }
}
