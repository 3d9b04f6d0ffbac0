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

/**
 * The captured name picks the opener from streams below, so these alternatives must match the keys
 * there.
 */
const streamPath = /^\/google\.firestore\.v1\.Firestore\/(Listen|Write)\/channel$/;
/**
 * The first group contains the second: /v1/projects/p/databases/d/documents/a/1:x gives the parent
 * projects/p/databases/d/documents/a/1, the database projects/p/databases/d and the method x.
 */
const requestPath = /^\/v1\/((projects\/[^/]+\/databases\/[^/]+)\/documents(?:\/[^:]+)?):(\w+)$/;

/** The client fetches a new token and comes back, or learns that it is signed out. */
const expiry = () => new DatabaseError('UNAUTHENTICATED', 'The sign-in has expired.');

/** A stream shows its token only once, and must not outlive the sign-in that it was opened with. */
function whileSignedIn(hasEnded: () => boolean, send: Send, open: (send: Send) => Stream): Stream {
  // Once set it stays set: the client gets one expiry message, then both directions fall silent.
  let isRefused = false;
  function mayPass(): boolean {
    if (!isRefused && hasEnded()) {
      isRefused = true;
      send(expiry().body);
    }
    return !isRefused;
  }
  const stream = open((message) => mayPass() && send(message));
  // Closing is passed on even after a refusal, so that the stream can still give up what it holds.
  return { receive: (message) => mayPass() && stream.receive(message), close: () => stream.close() };
}

export function createFirestore(context: Context) {
  const { store } = context.documents;
  const accessOf = createAccess(context);
  const channel = createWebChannel();

  // Only a token that was sent and does not verify is refused here; a missing one is no expiry.
  function userOf(token: string | undefined) {
    const user = context.verifyToken(token);
    if (token && !user) throw expiry();
    return user;
  }

  // A failure while opening goes out as a message, and the channel still gets a stream, one that
  // does nothing.
  const openStream =
    (open: (reader: Reader, send: Send) => Stream) =>
    (token: string | undefined, send: Send): Stream => {
      try {
        const user = userOf(token);
        // Without a user there is no sign-in to end, so such a stream is not cut off here.
        const hasEnded = () => !!user && context.accounts.hasEnded(user);
        return whileSignedIn(hasEnded, send, (guardedSend) => open(accessOf(user), guardedSend));
      } catch (error) {
        send(toDatabaseError(error).body);
        return { receive() {}, close() {} };
      }
    };

  // createListening runs once, so all Listen streams share its store listener and its watches.
  const streams = { Listen: openStream(createListening(store)), Write: openStream(openWriteStream) };

  async function answerRequest(request: IncomingMessage, response: ServerResponse, [, ...parts]: RegExpExecArray) {
    const [parent, database, method] = parts as [string, string, string];
    try {
      const reader = accessOf(userOf(bearerToken(request)));
      sendJson(response, 200, answer(method, { reader, store, database, parent }, await readJson(request)));
    } catch (error) {
      // Left to the caller of handle; other errors become a JSON body whose code is also the HTTP
      // status.
      if (error instanceof HttpError) throw error;
      const { body } = toDatabaseError(error);
      sendJson(response, body.error.code, body);
    }
  }

  return {
    // Resolves to false, with the response untouched, when neither pattern fits the path.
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
