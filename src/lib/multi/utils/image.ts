import { errorReporter } from './clientError.ts';

const clientError = errorReporter('src/lib/multi/utils/image');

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
