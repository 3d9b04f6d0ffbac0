// The transport of the browser's streams: messages down on one request that stays open, messages up on short ones, both
// numbered, so that a broken connection loses and repeats nothing.
import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { HttpError, parseJson, readBody } from '../http.ts';
import { toDatabaseError } from './errors.ts';

export type Send = (message: unknown) => void;
export type Stream = { receive(message: never): void; close(): void };
type OpenStream = (token: string | undefined, send: Send) => Stream;

const secondsUntilForgotten = 40;
const secondsBetweenSignsOfLife = 20;
/** The browser keeps the whole text of a response in memory, so it is asked to begin a new one now and then. */
const longestResponse = 4 * 2 ** 20;
const longestChunk = 2 ** 18;

/** The length counts as JavaScript counts. */
const chunk = (content: string) => `${content.length}\n${content}`;

class Session {
  readonly id = randomBytes(16).toString('hex');
  readonly #stream: Stream;
  readonly #forget: () => void;
  /** What the client has not confirmed yet. */
  #unconfirmed: { id: number; text: string }[] = [];
  #lastId = 0;
  /** The number of the next message from the client, and those that overtook it. */
  #next = 0;
  readonly #early = new Map<number, unknown>();
  #response: ServerResponse | undefined;
  #isPolling = false;
  #sentId = 0;
  #sentLength = 0;
  #isFlushing = false;
  #idle: NodeJS.Timeout | undefined;
  readonly #signsOfLife: NodeJS.Timeout;

  constructor(open: (send: Send) => Stream, forget: () => void) {
    this.#forget = forget;
    this.#signsOfLife = setInterval(() => this.#push(['noop']), secondsBetweenSignsOfLife * 1000).unref();
    this.#stream = open((message) => this.#push([message]));
    this.#waitForClient();
  }

  get lastId() {
    return this.#lastId;
  }

  get isConnected() {
    return !!this.#response;
  }

  /** A closed tab does not always say goodbye. */
  #waitForClient() {
    clearTimeout(this.#idle);
    this.#idle = setTimeout(() => this.close(), secondsUntilForgotten * 1000).unref();
  }

  #push(content: unknown[]) {
    this.#lastId++;
    this.#unconfirmed.push({ id: this.#lastId, text: `[${this.#lastId},${JSON.stringify(content)}]` });
    if (this.#isFlushing) return;
    // Whatever is sent in one go travels together.
    this.#isFlushing = true;
    queueMicrotask(() => {
      this.#isFlushing = false;
      this.#flush();
    });
  }

  /** Sends what the connection can take; the rest follows when it has passed that on. */
  #flush() {
    const waiting = this.#unconfirmed.filter(({ id }) => id > this.#sentId);
    for (let next = 0; next < waiting.length && this.#response && !this.#response.writableNeedDrain;) {
      const first = next;
      for (let length = 0; next < waiting.length && length < longestChunk; next++) length += waiting[next]!.text.length;
      const text = chunk(`[${waiting.slice(first, next).map(({ text }) => text)}]`);
      this.#response.write(text);
      this.#sentId = waiting[next - 1]!.id;
      this.#sentLength += text.length;
      // The client asks for the rest with its next request.
      if (this.#isPolling || this.#sentLength > longestResponse) this.#disconnect();
    }
  }

  #disconnect() {
    this.#response?.end();
    this.#response = undefined;
    this.#waitForClient();
  }

  confirm(id: number) {
    this.#unconfirmed = this.#unconfirmed.filter((message) => message.id > id);
  }

  /** Begins to send on this response, first what may have been lost with the one before. */
  connect(response: ServerResponse, isPolling: boolean) {
    this.#disconnect();
    this.#response = response;
    this.#isPolling = isPolling;
    this.#sentId = 0;
    this.#sentLength = 0;
    clearTimeout(this.#idle);
    response.on('drain', () => this.#flush());
    response.on('close', () => {
      if (this.#response === response) this.#disconnect();
    });
    // A client that hears nothing at first suspects a proxy that holds answers back, and changes to polling.
    if (!isPolling && !this.#unconfirmed.length) this.#push(['noop']);
    this.#flush();
  }

  receive(offset: number, messages: unknown[]) {
    for (const [index, message] of messages.entries()) {
      if (offset + index >= this.#next) this.#early.set(offset + index, message);
    }
    for (; this.#early.has(this.#next); this.#next++) {
      const message = this.#early.get(this.#next);
      this.#early.delete(this.#next);
      try {
        this.#stream.receive(message as never);
      } catch (error) {
        this.#push([toDatabaseError(error).body]);
      }
    }
  }

  /** Tells the client to begin anew. */
  stop() {
    this.#push(['stop']);
    this.#flush();
    this.close();
  }

  close() {
    this.#disconnect();
    clearTimeout(this.#idle);
    clearInterval(this.#signsOfLife);
    this.#forget();
    this.#stream.close();
  }
}

/** The user's token travels in the first message, where it needs no question to the server beforehand. */
function tokenIn(headers: string): string | undefined {
  return /^Authorization: *Bearer (.+?)\r?$/im.exec(headers)?.[1];
}

function messagesIn(body: URLSearchParams): unknown[] {
  const count = Number(body.get('count') ?? 0);
  if (!(count >= 0 && count <= 1000)) throw new HttpError(400, 'The number of messages is not valid.');
  return Array.from({ length: count }, (_, index) => {
    const message = parseJson(body.get(`req${index}___data__`) ?? '');
    if (typeof message !== 'object' || message === null) throw new HttpError(400, 'A message must be a JSON object.');
    return message;
  });
}

export function createWebChannel() {
  const sessions = new Map<string, Session>();

  return {
    async handle(request: IncomingMessage, response: ServerResponse, url: URL, open: OpenStream): Promise<void> {
      const { searchParams: query } = url;
      const id = query.get('SID');
      const session = id ? sessions.get(id) : undefined;
      response.setHeader('content-type', 'text/plain; charset=utf-8');
      response.setHeader('cache-control', 'no-store');
      if (id && !session) {
        response.writeHead(400).end('Unknown SID');
        return;
      }
      session?.confirm(Number(query.get('AID') ?? 0));

      if (request.method === 'GET' && session) {
        session.connect(response, query.get('CI') === '1');
        return;
      }
      if (request.method !== 'POST') throw new HttpError(400, 'A stream begins with a POST.');
      const body = new URLSearchParams((await readBody(request)).toString());
      if (query.get('TYPE') === 'terminate') {
        session?.close();
        response.end();
        return;
      }
      const messages = messagesIn(body);
      const offset = Number(body.get('ofs') ?? 0);
      if (session) {
        session.receive(offset, messages);
        response.end(chunk(JSON.stringify([session.isConnected ? 1 : 0, session.lastId, 0])));
        return;
      }
      const created: Session = new Session(
        (send) => open(tokenIn(body.get('headers') ?? ''), send),
        () => sessions.delete(created.id)
      );
      sessions.set(created.id, created);
      response.setHeader('x-http-session-id', created.id);
      response.end(chunk(JSON.stringify([[0, ['c', created.id, '', 8, 12, 30_000]]])));
      created.receive(offset, messages);
    },

    close() {
      for (const session of sessions.values()) session.stop();
    }
  };
}
