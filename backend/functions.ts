// Callable functions: the app calls them by name through its Firebase SDK, in any region.
import type { User } from './auth/user.ts';
import { bearerToken, type Handler, readJson, sendJson } from './http.ts';

type Status = keyof typeof httpStatus;

/** Statuses of callable functions and the HTTP status that the SDK expects with each. */
const httpStatus = {
  INVALID_ARGUMENT: 400,
  FAILED_PRECONDITION: 400,
  OUT_OF_RANGE: 400,
  UNAUTHENTICATED: 401,
  PERMISSION_DENIED: 403,
  NOT_FOUND: 404,
  ALREADY_EXISTS: 409,
  ABORTED: 409,
  RESOURCE_EXHAUSTED: 429,
  INTERNAL: 500,
  UNAVAILABLE: 503,
  DEADLINE_EXCEEDED: 504
};

/** Thrown by a function: the app gets the status as its error code ('functions/permission-denied'). */
export class FunctionError extends Error {
  readonly status: Status;
  readonly details: unknown;

  constructor(status: Status, message: string, details?: unknown) {
    super(message);
    this.status = status;
    this.details = details;
  }
}

export type CallableFunction = (data: Record<string, unknown>, user: User) => unknown;

export type Functions = {
  /** Callers without a valid identity are refused before the function runs. */
  register(name: string, run: CallableFunction): void;
};

export function createFunctions(
  projectId: string,
  verifyToken: (token: string | undefined) => User | undefined
): Functions & Handler {
  const functions = new Map<string, CallableFunction>();
  const address = new RegExp(`^/${projectId}/[a-z0-9-]+/([A-Za-z0-9_-]+)$`);

  return {
    register: (name, run) => void functions.set(name, run),
    async handle(request, response, url) {
      const name = address.exec(url.pathname)?.[1];
      if (!name || request.method !== 'POST') return false;
      try {
        const run = functions.get(name);
        if (!run) throw new FunctionError('NOT_FOUND', `There is no function "${name}".`);
        const { data } = await readJson(request);
        const user = verifyToken(bearerToken(request));
        if (!user) throw new FunctionError('UNAUTHENTICATED', 'Sign in first.');
        if (data !== undefined && data !== null && (typeof data !== 'object' || Array.isArray(data))) {
          throw new FunctionError('INVALID_ARGUMENT', 'The data must be an object.');
        }
        const result = await run((data ?? {}) as Record<string, unknown>, user);
        return sendJson(response, 200, { result: result ?? null });
      } catch (error) {
        if (!(error instanceof FunctionError)) throw error;
        const { status, message, details } = error;
        return sendJson(response, httpStatus[status], { error: { status, message, details } });
      }
    }
  };
}
