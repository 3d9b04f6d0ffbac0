// The document database as the app's unmodified client library speaks to it.
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Context } from '../context.ts';
import { bearerToken, HttpError, readJson, sendJson } from '../http.ts';
import { createAccess, type Reader } from './access.ts';
import { DatabaseError, toDatabaseError } from './errors.ts';
import { createListening } from './listen.ts';
import { answer } from './rest.ts';
import { createWebChannel, type Send, type Stream } from './webchannel.ts';
import { openWriteStream } from './write.ts';

const streamPath = /^\/google\.firestore\.v1\.Firestore\/(Listen|Write)\/channel$/;
const requestPath = /^\/v1\/((projects\/[^/]+\/databases\/[^/]+)\/documents(?:\/[^:]+)?):(\w+)$/;

export function createFirestore(context: Context) {
  const { store } = context.documents;
  const accessOf = createAccess(context);
  const channel = createWebChannel();

  function readerFor(token: string | undefined) {
    const user = context.verifyToken(token);
    // The client fetches a new token and comes back.
    if (token && !user) throw new DatabaseError('UNAUTHENTICATED', 'The sign-in has expired.');
    return accessOf(user);
  }

  const openStream =
    (open: (reader: Reader, send: Send) => Stream) =>
    (token: string | undefined, send: Send): Stream => {
      try {
        return open(readerFor(token), send);
      } catch (error) {
        send(toDatabaseError(error).body);
        return { receive() {}, close() {} };
      }
    };

  const streams = { Listen: openStream(createListening(store)), Write: openStream(openWriteStream) };

  async function answerRequest(request: IncomingMessage, response: ServerResponse, [, ...parts]: RegExpExecArray) {
    const [parent, database, method] = parts as [string, string, string];
    try {
      const reader = readerFor(bearerToken(request));
      sendJson(response, 200, answer(method, { reader, store, database, parent }, await readJson(request)));
    } catch (error) {
      if (error instanceof HttpError) throw error;
      const { body } = toDatabaseError(error);
      sendJson(response, body.error.code, body);
    }
  }

  return {
    async handle(request: IncomingMessage, response: ServerResponse, url: URL): Promise<boolean> {
      const stream = streamPath.exec(url.pathname);
      const call = stream ? null : requestPath.exec(url.pathname);
      if (stream) {
        await channel.handle(request, response, url, streams[stream[1] as keyof typeof streams]);
      } else if (call) await answerRequest(request, response, call);
      return !!(stream ?? call);
    },
    close: () => channel.close()
  };
}
