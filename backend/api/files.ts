// Pictures that people upload. Each lies in the data folder under a name made here, nothing of it from outside; its
// address cannot be guessed, as a page shows pictures without saying who it is.
import { randomBytes } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { readFile, rm, writeFile } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import type { Context } from '../context.ts';
import { mayChange, Person } from '../firestore/rules.ts';
import { type Fields, isMap } from '../firestore/values.ts';
import { bearerToken, type Handler, HttpError, readBody, sendJson } from '../http.ts';

type StoredFile = {
  id: string;
  owner: string;
  extension: string;
  /**
   * The first record that showed it. It stays, as a picture is deleted after it was taken out of its record; and a copy
   * in another record, which anybody who sees it can make, gives no right to it.
   */
  home?: { path: string; field: string };
};

/** Where records show pictures. */
const pictureFields = new Map([
  ['profiles', ['photoMedia', 'insuranceCardPhotos', 'insuranceCardPhotoMedia']],
  ['profileLinks', ['photos', 'seniorPhotos']],
  ['routines', ['photos']]
]);

/** How the app keeps a picture in its records. */
type Media = {
  id: string;
  fileName: string;
  fileTypeCode: 'photo';
  fileExtension: string;
  fileSizeInBytes: number;
  downloadUrl: string;
  sortOrderId: number;
};

const megabyte = 2 ** 20;
const sizeLimit = 10 * megabyte;
const address = '/api/tovira/files/';

/** What a picture begins with; the name and type that the sender gives prove nothing. */
const pictures: Record<string, { type: string; begins: RegExp }> = {
  jpg: { type: 'image/jpeg', begins: /^\xff\xd8\xff/ },
  png: { type: 'image/png', begins: /^\x89PNG\r\n/ },
  webp: { type: 'image/webp', begins: /^RIFF[^]{4}WEBP/ }
};

async function readForm(request: IncomingMessage): Promise<FormData> {
  const body = await readBody(request, sizeLimit + megabyte);
  const headers = { 'content-type': `${request.headers['content-type']}` };
  return new Response(new Uint8Array(body), { headers }).formData().catch(() => {
    throw new HttpError(400, 'The request must hold a form with a file.');
  });
}

export function createFiles({ journal, folder, documents, verifyToken }: Context) {
  const files = new Map<string, StoredFile>();
  const inMemory = new Map<string, Buffer>();
  const diskFolder = folder && join(folder, 'files');
  if (diskFolder) mkdirSync(diskFolder, { recursive: true });
  const pathOf = ({ id, extension }: StoredFile) => join(diskFolder!, `${id}.${extension}`);

  type Entry = { put: StoredFile } | { delete: string };
  const apply = (entry: Entry) =>
    void ('put' in entry ? files.set(entry.put.id, entry.put) : files.delete(entry.delete));
  const keep = journal.section<Entry>('files', {
    state: () => [...files.values()].map((put) => ({ put })),
    apply
  });
  function commit(entry: Entry) {
    keep(entry);
    apply(entry);
  }

  function settleIn(collection: string, path: string, record: Fields = {}) {
    for (const field of pictureFields.get(collection) ?? []) {
      for (const media of [record[field]].flat().filter(isMap)) {
        const file = files.get(media.id as string);
        if (file && !file.home) commit({ put: { ...file, home: { path, field } } });
      }
    }
  }
  documents.onCommit((changes) => changes.forEach(({ collection, path, after }) => settleIn(collection, path, after)));
  // The backend may have stopped between a record's commit and the note of it.
  for (const collection of pictureFields.keys()) {
    for (const { path, data } of documents.query(collection)) settleIn(collection, path, data);
  }

  async function store(owner: string, fileName: string, content: Buffer): Promise<Media> {
    if (content.length > sizeLimit) throw new HttpError(413, 'File is too large. Maximum allowed size is 10MB.');
    const start = content.toString('latin1', 0, 16);
    const extension = Object.keys(pictures).find((name) => pictures[name]!.begins.test(start));
    if (!extension) throw new HttpError(415, 'Invalid file type. Only JPG, PNG, and WebP images are accepted.');
    const file = { id: randomBytes(18).toString('base64url'), owner, extension };
    if (diskFolder) await writeFile(pathOf(file), content, { flush: true });
    else inMemory.set(file.id, content);
    commit({ put: file });
    return {
      id: file.id,
      fileName: fileName.slice(0, 200),
      fileTypeCode: 'photo',
      fileExtension: extension,
      fileSizeInBytes: content.length,
      downloadUrl: address + file.id,
      sortOrderId: 0
    };
  }

  /** A picture belongs to those who may change its record; until it has one, to its uploader's account. */
  function authorize(request: IncomingMessage, { owner, home }: Pick<StoredFile, 'owner' | 'home'>) {
    const user = verifyToken(bearerToken(request));
    if (!user) throw new HttpError(401, 'You need to be logged in to change files.');
    const person = new Person(user, documents.store);
    const record = home && documents.get(home.path);
    if (!(record ? mayChange(person, home.path, record, home.field) : person.manages(owner))) {
      throw new HttpError(403, 'These files belong to somebody else.');
    }
  }

  const handle: Handler['handle'] = async (request, response, { pathname }) => {
    if (request.method === 'POST' && pathname === '/api/tovira/upload-file') {
      const form = await readForm(request);
      authorize(request, { owner: `${form.get('uid')}` });
      const file = form.get('file');
      if (!(file instanceof File)) throw new HttpError(400, 'The form holds no file.');
      const media = await store(`${form.get('uid')}`, file.name, Buffer.from(await file.arrayBuffer()));
      return sendJson(response, 200, { data: { media } });
    }

    if (!pathname.startsWith(address)) return false;
    const file = files.get(pathname.slice(address.length));
    if (!file) throw new HttpError(404, 'This file does not exist.');
    if (request.method === 'DELETE') {
      authorize(request, file);
      commit({ delete: file.id });
      inMemory.delete(file.id);
      if (diskFolder) await rm(pathOf(file), { force: true });
      return sendJson(response, 200, { data: null });
    }
    if (request.method !== 'GET' && request.method !== 'HEAD') return false;
    const content = inMemory.get(file.id) ?? (await readFile(pathOf(file)));
    response.writeHead(200, {
      'content-type': pictures[file.extension]!.type,
      'content-length': content.length,
      'cache-control': 'private, max-age=31536000, immutable',
      'x-content-type-options': 'nosniff'
    });
    response.end(request.method === 'HEAD' ? undefined : content);
    return true;
  };

  return { handle, store };
}
