// The document database as plain JSON and past all access checks, for tests and for people who look something up.
//
//   GET /__local/documents/profiles        every record of the collection, with its id
//   GET, PUT, PATCH, DELETE …/profiles/1   one record (null when it is missing); PATCH changes only the named fields
//
// Times are ISO texts with milliseconds, both ways.
import { DatabaseError } from '../firestore/errors.ts';
import type { Documents, Fields } from '../firestore/documents.ts';
import { type Handler, HttpError, readJson, sendJson } from '../http.ts';

const address = '/__local/documents/';
const isTime = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/;

function withTimes(value: unknown): unknown {
  if (typeof value === 'string')
    return isTime.test(value) && !Number.isNaN(Date.parse(value)) ? new Date(value) : value;
  if (Array.isArray(value)) return value.map(withTimes);
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([name, inner]) => [name, withTimes(inner)]));
}

export function createDocumentTool(documents: Documents): Handler {
  async function answer(method: string | undefined, path: string, body: () => Promise<Fields>): Promise<unknown> {
    if (path.split('/').length % 2) {
      if (method !== 'GET') throw new HttpError(405, 'A collection can only be read.');
      return documents.query(path).map(({ id, data }) => ({ ...data, id }));
    }
    if (method === 'PUT') documents.commit([{ set: path, data: await body() }]);
    else if (method === 'PATCH') documents.commit([{ update: path, data: await body() }]);
    else if (method === 'DELETE') documents.commit([{ delete: path }]);
    return documents.get(path) ?? null;
  }

  return {
    async handle(request, response, { pathname }) {
      if (!pathname.startsWith(address)) return false;
      const path = decodeURIComponent(pathname.slice(address.length));
      try {
        const result = await answer(request.method, path, async () => withTimes(await readJson(request)) as Fields);
        return sendJson(response, 200, result);
      } catch (error) {
        if (error instanceof DatabaseError) throw new HttpError(error.body.error.code, error.message);
        throw error;
      }
    }
  };
}
