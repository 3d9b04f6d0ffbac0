/** A path below /outside, and the JSON that it answers. */
export type Service = [path: RegExp, answer: (url: URL) => unknown];
