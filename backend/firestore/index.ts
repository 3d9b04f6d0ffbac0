import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Context } from '../context.ts';

export type { Documents } from './documents.ts';

export function createFirestore(_context: Context) {
  return { handle: (_request: IncomingMessage, _response: ServerResponse, _url: URL): boolean => false, close() {} };
}
