// What every part of the backend needs to read a request and to answer it.
import type { IncomingMessage, ServerResponse } from 'node:http';
import { gzipSync } from 'node:zlib';

/** The names of this machine. */
export const localHost = /^(localhost|.+\.localhost|127\.0\.0\.1|\[::1\])$/;

/** Answers a request and says so, or leaves it to the next part. */
export type Handler = {
  handle(request: IncomingMessage, response: ServerResponse, url: URL): boolean | Promise<boolean>;
};

/** Thrown by a handler: the caller gets this status and this text. */
export class HttpError extends Error {
  readonly status: number;

  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

const megabyte = 2 ** 20;

export async function readBody(request: IncomingMessage, limit = 10 * megabyte): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    // The rest is still read, and thrown away: a caller that is busy sending would not see the answer.
    if (size <= limit) chunks.push(chunk);
    else if (size > limit + 100 * megabyte) request.destroy();
  }
  if (size > limit) throw new HttpError(413, `The request is larger than ${limit} bytes.`);
  return Buffer.concat(chunks);
}

/** Deeper than any record that the database takes, and far from where walking through it would overflow the stack. */
const deepest = 100;

function isDeeperThan(levels: number, value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levels === 0 || Object.values(value).some((inner) => isDeeperThan(levels - 1, inner));
}

/** All JSON from outside is read here. */
export function parseJson(text: string): unknown {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    throw new HttpError(400, 'The request holds no valid JSON.');
  }
  if (isDeeperThan(deepest, value)) throw new HttpError(400, 'The request is nested too deeply.');
  return value;
}

/** A value from outside that should be a text; anything else counts as an empty one. */
export const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/** Any JSON value; undefined for an empty body. */
export async function readJsonValue(request: IncomingMessage, limit?: number): Promise<unknown> {
  const text = (await readBody(request, limit)).toString();
  return text ? parseJson(text) : undefined;
}

/** The JSON object in the body; an empty body is an empty object. */
export async function readJson(request: IncomingMessage, limit?: number): Promise<Record<string, unknown>> {
  const body = (await readJsonValue(request, limit)) ?? {};
  if (typeof body !== 'object' || Array.isArray(body)) throw new HttpError(400, 'The request must hold a JSON object.');
  return body as Record<string, unknown>;
}

export function sendJson(response: ServerResponse, status: number, body: unknown): true {
  const text = JSON.stringify(body) ?? '';
  // As a hosted service would: a language's texts shrink to a seventh.
  const isPacked = text.length > 10_000 && !!response.req.headers['accept-encoding']?.includes('gzip');
  response.writeHead(status, {
    'content-type': 'application/json; charset=utf-8',
    'cache-control': 'no-store',
    ...(isPacked && { 'content-encoding': 'gzip' })
  });
  response.end(isPacked ? gzipSync(text) : text);
  return true;
}

/** The id token that a request carries. */
export function bearerToken(request: IncomingMessage): string | undefined {
  return /^Bearer (.+)$/i.exec(request.headers.authorization ?? '')?.[1];
}

/** By method and path. Each gets the fields of the query or the body, and answers the `data` of the reply. */
export type Endpoints = Record<string, (fields: Record<string, unknown>) => unknown>;
