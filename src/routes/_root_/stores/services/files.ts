import { get } from 'svelte/store';
import { apiUrl } from '#lib/multi/utils/build.ts';
import { user } from '../records/declarations.ts';
import { getIdToken } from './identityService.ts';
import type { Media } from '../records/types.ts';

export const acceptedTypes = ['image/jpeg', 'image/png', 'image/webp'];
export const maxSize = 10 * 1024 * 1024;

/** The store holds insurance cards too, so every request says who asks. */
async function request(path: string, options: RequestInit, failure: string): Promise<{ data?: { media?: Media } }> {
  const headers = { authorization: `Bearer ${await getIdToken()}` };
  const response = await fetch(`${apiUrl}/api/tovira/${path}`, { ...options, headers });
  const reply = await response.json().catch(() => ({}));
  if (!response.ok) throw new Error(reply.errorDescription || failure);
  return reply;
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
  const { data } = await request('upload-file', { method: 'POST', body }, failure);
  if (!data?.media) throw new Error(failure);
  return { ...data.media, createdAt: new Date() };
}

export async function deleteUploadedFile(id: string): Promise<void> {
  await request(`files/${encodeURIComponent(id)}`, { method: 'DELETE' }, 'Failed to delete file from server.');
}
