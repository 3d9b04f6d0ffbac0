export interface PushMessage {
  /** All values are texts, as web push has them. */
  data?: Record<string, string>;
  notification?: { title?: string; body?: string };
}

export interface PushClient {
  /** The address of this browser for pushes; null while its user doesn't allow notifications. */
  getToken(): Promise<string | null>;
  onMessage(handleMessage: (message: PushMessage) => void): () => void;
}
