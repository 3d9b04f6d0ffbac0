import { get } from 'svelte/store';
import { apiUrl } from '#lib/multi/utils/build.ts';
import { user } from '../records/declarations.ts';
import { getIdToken } from './identityService.ts';
import { inTime, NoAnswerError } from './inTime.ts';
import type { Media } from '../records/types.ts';

export const acceptedTypes = ['image/jpeg', 'image/png', 'image/webp'];
export const maxSize = 10 * 1024 * 1024;

type Reply = { data?: { media?: Media }; errorDescription?: string };

/** A large picture may take long on a slow line; it is given up when nothing has moved for ten seconds. */
function request(method: string, path: string, failure: string, body?: FormData): Promise<Reply> {
  return inTime(async (signal, noteProgress) => {
    const token = await getIdToken();
    signal.throwIfAborted();
    // `fetch` doesn't tell how an upload is getting on.
    const sending = new XMLHttpRequest();
    sending.open(method, `${apiUrl}/api/tovira/${path}`);
    // The store holds insurance cards too, so every request says who asks.
    sending.setRequestHeader('authorization', `Bearer ${token}`);
    sending.responseType = 'json';
    sending.upload.onprogress = noteProgress;
    signal.onabort = () => sending.abort();
    await new Promise((resolve) => {
      sending.onloadend = resolve;
      sending.send(body);
    });
    if (!sending.status) throw new NoAnswerError();
    const reply: Reply = sending.response ?? {};
    if (sending.status >= 300) throw new Error(reply.errorDescription || failure);
    return reply;
  });
}

/** Stores a picture. Its failures are messages for the user. */
export async function uploadFile(file: File, fileTypeCode = 'photo'): Promise<Media> {
  const uid = get(user)?.uid;
  if (!uid) throw new Error('You need to be logged in to upload files.');
  if (!acceptedTypes.includes(file.type)) {
    throw new Error('Invalid file type. Only JPG, PNG, and WebP images are accepted.');
  }
  if (file.size > maxSize) throw new Error('File is too large. Maximum allowed size is 10MB.');

  const body = new FormData();
  body.append('file', file);
  body.append('fileTypeCode', fileTypeCode);
  body.append('uid', uid);
  const failure = 'Failed to upload file to server.';
  const { data } = await request('POST', 'upload-file', failure, body);
  if (!data?.media) throw new Error(failure);
  return { ...data.media, createdAt: new Date() };
}

export async function deleteUploadedFile(id: string): Promise<void> {
  await request('DELETE', `files/${encodeURIComponent(id)}`, 'Failed to delete file from server.');
}
