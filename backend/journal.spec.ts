import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { appendFileSync, existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type Journal, openJournal } from './journal.ts';

vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>();
  return { ...fs, writeSync: vi.fn(fs.writeSync) };
});

/** The next write finds no room on the disk for all of it. */
function fillDisk() {
  vi.mocked(writeSync).mockImplementationOnce((...given: unknown[]) => {
    const [file, bytes, offset, , position] = given as [number, Buffer, number, number, number];
    writeSync(file, bytes, offset, 5, position);
    throw Object.assign(new Error('No space left.'), { code: 'ENOSPC' });
  });
}

let folder: string;
let journal: Journal;
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'journal-'))));
afterEach(() => {
  journal.close();
  rmSync(folder, { recursive: true });
});

/** A list of texts kept in the journal, as any part of the backend would. */
function openList(name = 'list') {
  journal = openJournal(folder);
  const list: string[] = [];
  const append = journal.section<string>(name, {
    state: () => list,
    apply: (entry) => list.push(entry)
  });
  const add = (entry: string) => (append(entry), list.push(entry));
  return { list, add };
}

const nextTick = () => new Promise((resolve) => setImmediate(resolve));

it('has every confirmed entry after the process was killed in the middle of writing', async () => {
  const writer = `
    import { openJournal } from ${JSON.stringify(import.meta.resolve('./journal.ts'))};
    const list = [];
    const append = openJournal(process.argv[1]).section('list', { state: () => list });
    for (let i = 0; ; i++) {
      append('entry ' + i);
      list.push('entry ' + i);
      process.stdout.write(i + '\\n');
      if (i % 100 === 0) await new Promise(setImmediate);
    }`;
  const child = spawn(process.execPath, ['--input-type=module', '-e', writer, folder], {
    stdio: ['ignore', 'pipe', 'inherit']
  });
  let output = '';
  for await (const chunk of child.stdout as AsyncIterable<Buffer>) {
    output += String(chunk);
    if (output.length > 5000) child.kill('SIGKILL');
  }
  if (child.exitCode === null && child.signalCode === null) await once(child, 'exit');
  const confirmed = output.split('\n').length - 1;

  const { list } = openList();
  expect(confirmed).toBeGreaterThan(1000);
  expect(list.slice(0, confirmed)).toEqual(Array.from({ length: confirmed }, (_, i) => `entry ${i}`));
});

it('leaves out a torn last line and goes on behind it', async () => {
  const first = openList();
  first.add('one');
  journal.close();
  appendFileSync(join(folder, 'journal.jsonl'), '["list","tw');
  const second = openList();
  second.add('three');
  await nextTick();
  second.add('four');
  journal.close();
  expect(openList().list).toEqual(['one', 'three', 'four']);
});

it('loses nothing that was confirmed after the disk had been full, and leaves no half file on it', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { add } = openList();
  add('one');
  fillDisk();
  await nextTick(); // The file can't be written anew.
  expect(existsSync(join(folder, 'journal.jsonl.new'))).toBe(false);
  journal.close();

  const second = openList();
  await nextTick();
  fillDisk();
  expect(() => second.add('two')).toThrow('No space left.');
  second.add('three');
  journal.close();
  expect(openList().list).toEqual(['one', 'three']);
  log.mockRestore();
});

it('sets damaged lines aside, and keeps its files to their owner', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const path = join(folder, 'journal.jsonl');
  appendFileSync(path, '["list","one"]\nrubbish\n["list","tw\n["list","three"]\n');
  expect(openList().list).toEqual(['one', 'three']);
  await nextTick();
  expect(readFileSync(`${path}.damaged`, 'utf8')).toBe('rubbish\n["list","tw\n');
  for (const file of [path, `${path}.damaged`]) expect(statSync(file).mode & 0o777).toBe(0o600);
  log.mockRestore();
});

it('begins a short file at every start, and keeps what nobody asked for', async () => {
  const first = openList();
  for (let i = 0; i < 100; i++) first.add('again and again');
  first.list.length = 1;
  journal.close();
  const { size } = statSync(join(folder, 'journal.jsonl'));

  const other = openList('other');
  other.add('new');
  await nextTick();
  journal.close();
  const again = openList();
  again.list.length = 1;
  await nextTick();
  journal.close();
  expect(statSync(join(folder, 'journal.jsonl')).size).toBeLessThan(size / 10);
  expect(openList().list).toEqual(['again and again']);
});

it('refuses a folder that another backend is using', () => {
  openList();
  expect(() => openJournal(folder)).toThrow('Another backend is using');
  journal.close();
  openList();
});
