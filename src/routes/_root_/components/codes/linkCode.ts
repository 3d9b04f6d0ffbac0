export const linkCodeMask = '####-####-####-####';

/** Only the length counts: what a camera read is looked up as it is, and refused there. */
export const isCodeComplete = (code: string) => code.length === linkCodeMask.length;
