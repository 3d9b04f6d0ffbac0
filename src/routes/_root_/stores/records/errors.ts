/** The backend answers only so many look-ups of codes that nobody has. */
export const isGuessing = (error: unknown) => (error as { code?: string }).code === 'resource-exhausted';
export const tooManyTries = 'Too many wrong codes. Please try again in an hour.';

/** Why two people could not be linked. The message is meant for the user and shown as it stands. */
export class LinkError extends Error {
  override name = 'LinkError';
  readonly code:
    | 'ALREADY_CONNECTED'
    | 'INVALID_CODE'
    | 'SELF_LINK'
    | 'ROLE_MISMATCH'
    | 'INVALID_CONNECTION'
    | 'TOO_MANY_TRIES'
    | 'REFUSED';

  constructor(code: LinkError['code'], message: string) {
    super(message);
    this.code = code;
  }
}

/** Why a device could not be linked to a senior. The message is meant for the user and shown as it stands. */
export class DeviceLinkError extends Error {
  override name = 'DeviceLinkError';
  readonly code: 'INVALID_CODE' | 'ALREADY_LINKED' | 'TV_FULL' | 'TOO_MANY_TRIES';

  constructor(code: DeviceLinkError['code'], message: string) {
    super(message);
    this.code = code;
  }
}
