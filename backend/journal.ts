// One append-only file keeps the state of the whole backend. A line is written before the change it tells is
// acknowledged, so that a process killed at any moment starts again with everything it ever confirmed.
import {
  appendFileSync,
  closeSync,
  fchmodSync,
  fsyncSync,
  ftruncateSync,
  mkdirSync,
  openSync,
  readSync,
  renameSync,
  rmSync,
  writeSync
} from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

export type Section<Entry> = {
  /** All there is now, as entries that lead to it: what a fresh file begins with. */
  state(): Iterable<Entry>;
  apply(entry: Entry): void;
};

export type Journal = {
  /**
   * Gives a part of the backend its place in the file: calls `apply` with every entry that is kept, and answers the
   * function that keeps the next one. Entry and the change of the state it tells belong into the same tick.
   */
  section<Entry>(name: string, section: Section<Entry>): (entry: Entry) => void;
  close(): void;
};

const megabyte = 2 ** 20;
/** The file holds health data and the key that signs everybody in. */
const ownerOnly = 0o600;

/** Gives every whole line to `take` and answers where the last one ends. */
function readLines(file: number, take: (line: string) => void): number {
  const chunk = Buffer.alloc(megabyte);
  let begun: Buffer[] = [];
  let end = 0;
  for (let position = 0, size; (size = readSync(file, chunk, 0, chunk.length, position)) > 0; position += size) {
    const bytes = chunk.subarray(0, size);
    let start = 0;
    for (let stop; (stop = bytes.indexOf('\n', start)) >= 0; start = stop + 1) {
      take(Buffer.concat([...begun, bytes.subarray(start, stop)]).toString());
      begun = [];
      end = position + stop + 1;
    }
    begun.push(Buffer.from(bytes.subarray(start)));
  }
  return end;
}

/** Two backends in one folder would lose each other's data. The system lifts this lock when a process ends. */
function lock(folder: string): () => void {
  const database = new DatabaseSync(join(folder, 'lock'));
  try {
    database.exec('BEGIN EXCLUSIVE');
  } catch {
    database.close();
    throw new Error(`Another backend is using ${folder}. Stop it, or choose another folder.`);
  }
  return () => database.close();
}

/** Without a folder nothing is kept. */
export function openJournal(folder: string | null): Journal {
  if (folder === null) return { section: () => () => {}, close: () => {} };
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const unlock = lock(folder);
  const path = join(folder, 'journal.jsonl');
  const sections = new Map<string, Section<unknown>>();
  /** The lines of sections that were not asked for yet. */
  const unclaimed = new Map<string, string[]>();

  /** One line that can't be read must not keep all others from being used; it is kept for whoever wants to mend it. */
  function setAside(line: string) {
    appendFileSync(`${path}.damaged`, `${line}\n`, { mode: ownerOnly });
    console.error(`A line of ${path} cannot be read. It was moved to ${path}.damaged.`);
  }

  let file = openSync(path, 'a+', ownerOnly);
  fchmodSync(file, ownerOnly);
  let length = readLines(file, (line) => {
    const name = /^\["([^"]+)",/.exec(line)?.[1];
    if (!name) return setAside(line);
    const lines = unclaimed.get(name);
    if (lines) lines.push(line);
    else unclaimed.set(name, [line]);
  });
  // The process died while writing the last line, so nobody was told that it is kept.
  ftruncateSync(file, length);
  let nextCompaction: NodeJS.Immediate | undefined = setImmediate(compact);
  let limit = Infinity;

  function write(lines: string) {
    const bytes = Buffer.from(lines);
    try {
      // Each at its own place: after a failed write the file's position would leave a gap.
      for (let done = 0; done < bytes.length;) {
        done += writeSync(file, bytes, done, bytes.length - done, length + done);
      }
    } catch (error) {
      ftruncateSync(file, length); // A full disk must not leave half a line in the middle of the file.
      throw error;
    }
    length += bytes.length;
  }

  const toLine = (name: string, entry: unknown) => `${JSON.stringify([name, entry])}\n`;

  function* allLines(): Iterable<string> {
    for (const [name, { state }] of sections) for (const entry of state()) yield toLine(name, entry);
    for (const lines of unclaimed.values()) for (const line of lines) yield `${line}\n`;
  }

  /** Replaces the history by the state it led to, piece by piece: as one text it would take the memory of all data. */
  function compact() {
    const [oldFile, oldLength] = [file, length];
    nextCompaction = undefined;
    try {
      file = openSync(`${path}.new`, 'w', ownerOnly);
      length = 0;
      let piece = '';
      for (const line of allLines()) {
        piece += line;
        if (piece.length < megabyte) continue;
        write(piece);
        piece = '';
      }
      write(piece);
      fsyncSync(file);
      renameSync(`${path}.new`, path);
      closeSync(oldFile);
    } catch (error) {
      console.error(`${path} could not be written anew and goes on growing.`, error);
      if (file !== oldFile) closeSync(file);
      [file, length] = [oldFile, oldLength];
      rmSync(`${path}.new`, { force: true }); // What there is of it would keep a full disk full.
    }
    limit = 2 * length + 64 * megabyte;
  }

  return {
    section<Entry>(name: string, section: Section<Entry>) {
      for (const line of unclaimed.get(name) ?? []) {
        try {
          section.apply((JSON.parse(line) as [string, Entry])[1]);
        } catch {
          setAside(line);
        }
      }
      unclaimed.delete(name);
      sections.set(name, section as Section<unknown>);
      return (entry) => {
        write(toLine(name, entry));
        if (length > limit) nextCompaction ??= setImmediate(compact);
      };
    },
    close() {
      clearImmediate(nextCompaction);
      closeSync(file);
      unlock();
    }
  };
}
