// The Write stream: commits in the order in which a client made them, each answered in turn.
import type { Reader } from './access.ts';
import { toDatabaseError } from './errors.ts';
import { toWireResult, toWrites, type WireWrite } from './wire.ts';

/** Clients send it back and expect it not to be empty; it means nothing here. */
const streamToken = Buffer.from('writes').toString('base64');

export function openWriteStream(reader: Reader, send: (message: unknown) => void) {
  let isOpen = false;
  let hasFailed = false;
  return {
    receive({ writes }: { writes?: WireWrite[] }) {
      // Clients send writes ahead. After a failure they send all that followed again, on a new stream.
      if (hasFailed) return;
      if (!isOpen) {
        isOpen = true;
        send({ streamId: 'writes', streamToken });
        return;
      }
      try {
        send({ streamToken, ...toWireResult(reader.commit(toWrites(writes))) });
      } catch (error) {
        hasFailed = true;
        send(toDatabaseError(error).body);
      }
    },
    close() {}
  };
}
