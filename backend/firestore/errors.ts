/** The failures that clients of the document database know, with their number in streams and in HTTP. */
const codes = {
  INVALID_ARGUMENT: [3, 400],
  NOT_FOUND: [5, 404],
  ALREADY_EXISTS: [6, 409],
  PERMISSION_DENIED: [7, 403],
  RESOURCE_EXHAUSTED: [8, 429],
  FAILED_PRECONDITION: [9, 400],
  INTERNAL: [13, 500],
  UNAUTHENTICATED: [16, 401]
} as const;

export class DatabaseError extends Error {
  readonly status: keyof typeof codes;

  constructor(status: keyof typeof codes, message: string) {
    super(message);
    this.status = status;
  }

  /** As listeners get it. */
  get cause() {
    return { code: codes[this.status][0], message: this.message };
  }

  /** As answers to a request hold it. */
  get body() {
    return { error: { code: codes[this.status][1], status: this.status, message: this.message } };
  }
}

/** What went wrong, for the client; our own faults go to the log. */
export function toDatabaseError(error: unknown): DatabaseError {
  if (error instanceof DatabaseError) return error;
  console.error(error);
  return new DatabaseError('INTERNAL', 'The backend failed. Its output tells more.');
}

/** A message of a shape that no client library sends is its sender's fault, not ours. */
export function reading<Input extends unknown[], Output>(read: (...input: Input) => Output) {
  return (...input: Input): Output => {
    try {
      return read(...input);
    } catch (error) {
      throw error instanceof DatabaseError ? error : new DatabaseError('INVALID_ARGUMENT', 'The message is not valid.');
    }
  };
}
