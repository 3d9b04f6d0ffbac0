// Where e-mails, SMS and pushes end up: nothing leaves this machine.

export type Message = {
  channel: 'email' | 'sms' | 'push';
  /** The e-mail address, the phone number or the device id. */
  to: string;
  text: string;
  code?: string;
  data?: unknown;
};

export type Outbox = {
  send(message: Message): void;
  /** Newest first. */
  list(): (Message & { at: string })[];
};

const kept = 1000;

export function createOutbox(now: () => Date): Outbox {
  const messages: (Message & { at: string })[] = [];
  return {
    send(message) {
      messages.unshift({ at: now().toISOString(), ...message });
      messages.length = Math.min(messages.length, kept);
    },
    list: () => messages
  };
}
