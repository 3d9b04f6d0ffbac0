import { errorReporter } from './clientError.ts';

const clientError = errorReporter('src/lib/multi/utils/image');

/** Shown in place of a picture that can't be loaded: a plain frame with hills and a sun. */
export const placeholderImage = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96"><rect width="96" height="96" fill="#e5e7eb"/>' +
    '<g fill="none" stroke="#6b7280" stroke-width="4" stroke-linejoin="round"><rect x="22" y="28" width="52" height="40" rx="6"/>' +
    '<path d="m24 62 14-14 10 10 8-8 16 14"/><circle cx="60" cy="40" r="4"/></g></svg>'
)}`;

/** The contents as a "data:" address. */
export function blobToBase64(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () =>
      reader.result ? resolve(String(reader.result)) : reject(new Error('Failed to convert blob to base64'));
    reader.onerror = () => reject(new Error('FileReader error'));
    try {
      reader.readAsDataURL(blob);
    } catch (error) {
      reject(clientError(error, 'blobToBase64', 'BLOB_TO_BASE64'));
    }
  });
}
