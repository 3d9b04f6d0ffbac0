/** Why two people could not be linked. The message is meant for the user and shown as it stands. */
export class LinkError extends Error {
  override name = 'LinkError';
  readonly code: 'ALREADY_CONNECTED' | 'INVALID_CODE' | 'SELF_LINK' | 'ROLE_MISMATCH' | 'INVALID_CONNECTION';

  constructor(code: LinkError['code'], message: string) {
    super(message);
    this.code = code;
  }
}

/** Why a device could not be linked to a senior. The message is meant for the user and shown as it stands. */
export class DeviceLinkError extends Error {
  override name = 'DeviceLinkError';
  readonly code: 'INVALID_CODE' | 'ALREADY_LINKED' | 'TV_FULL';

  constructor(code: DeviceLinkError['code'], message: string) {
    super(message);
    this.code = code;
  }
}
