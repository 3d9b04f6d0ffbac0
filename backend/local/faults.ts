// Failures on demand: what the app meets on a bad network, for people and tests to try.
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { HttpError, sendJson } from '../http.ts';

export type Fault = {
  /** Stands for every address that begins with it. "care" slows the backend's own reactions. */
  path: string;
  delayMs?: number;
  status?: number;
  body?: Record<string, unknown>;
  never?: boolean;
  drop?: boolean;
};

export type Faults = {
  list(): Fault[];
  /** Replaces the list; the first fault that fits a request counts. */
  replace(faults: unknown): void;
  /** True when the request is answered, or never will be. */
  apply(request: IncomingMessage, response: ServerResponse, url: URL): Promise<boolean>;
  applyToSocket(socket: Duplex, url: URL): Promise<boolean>;
  /** Waits as long as the fault for "care" asks; at once without one. */
  delayCare(): Promise<void>;
};

const kinds = {
  path: 'string',
  delayMs: 'number',
  status: 'number',
  body: 'object',
  never: 'boolean',
  drop: 'boolean'
};

function isFault(value: unknown): value is Fault {
  if (typeof value !== 'object' || value === null) return false;
  const fault = value as Fault;
  return (
    !!fault.path &&
    Object.entries(fault).every(([key, field]) => typeof field === kinds[key as keyof typeof kinds]) &&
    (fault.status === undefined || (fault.status >= 200 && fault.status <= 599))
  );
}

export function createFaults(): Faults {
  let faults: Fault[] = [];
  // The tools themselves keep working, or nobody could end a fault again.
  const faultFor = (path: string) => faults.find((fault) => path.startsWith(fault.path));

  return {
    list: () => faults,
    replace(list) {
      if (!Array.isArray(list) || !list.every(isFault)) {
        const fields = Object.entries(kinds).map(([key, type]) => `${key}: ${type}`);
        throw new HttpError(400, `Faults are a list of objects with a path and any of: ${fields.join(', ')}.`);
      }
      faults = list;
    },
    async apply(_request, response, url) {
      const fault = url.pathname.startsWith('/__local') ? undefined : faultFor(url.pathname);
      if (!fault) return false;
      if (fault.delayMs) await wait(fault.delayMs);
      if (fault.drop) response.destroy();
      else if (fault.never) return true;
      else if (fault.status || fault.body) return sendJson(response, fault.status ?? 200, fault.body ?? {});
      else return false;
      return true;
    },
    async applyToSocket(socket, url) {
      const fault = faultFor(url.pathname);
      if (!fault) return false;
      if (fault.delayMs) await wait(fault.delayMs);
      if (fault.drop || fault.status) socket.destroy();
      return !!(fault.drop || fault.status || fault.never);
    },
    async delayCare() {
      const delay = faults.find((fault) => fault.path === 'care')?.delayMs;
      if (delay) await wait(delay);
    }
  };
}
