/** Who sends a request. */
export type User = {
  uid: string;
  /** 'password', 'phone', 'google.com', 'custom' or, for a TV, 'anonymous'. */
  provider: string;
  claims: Record<string, unknown>;
};
