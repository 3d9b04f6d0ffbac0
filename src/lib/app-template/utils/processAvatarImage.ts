/**
 * Crops a chosen photo to its central square and encodes it again at a limited size. The file is
 * first loaded into an image element through a temporary address, then drawn on a canvas, whose
 * content becomes the new file.
 */
const largestSide = 1024;
const timeLimit = 30_000;

async function loadPicture(file: File): Promise<HTMLImageElement> {
  const picture = new Image();
  const address = URL.createObjectURL(file);
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    return await new Promise((resolve, reject) => {
      timer = setTimeout(() => reject(new Error('Image processing timed out.')), timeLimit);
      picture.onload = () => resolve(picture);
      picture.onerror = () => reject(new Error('Failed to load image for processing.'));
      // Set last, so that both handlers are in place before loading starts.
      picture.src = address;
    });
  } finally {
    clearTimeout(timer);
    // Runs after success, failure and timeout alike; otherwise the address would keep the file in
    // memory.
    URL.revokeObjectURL(address);
  }
}

/** The square in the middle of a photo, made smaller if need be, never larger. Its failures are messages for the user. */
export async function processAvatarImage(file: File): Promise<File> {
  const picture = await loadPicture(file);
  const { naturalWidth: width, naturalHeight: height } = picture;
  // A small enough square keeps its original bytes and format.
  if (width === height && width <= largestSide) return file;

  const side = Math.min(width, height);
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = Math.min(side, largestSide);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Canvas 2D context unavailable.');
  context.imageSmoothingQuality = 'high';
  // For 4000 × 3000 the side is 3000, left 500 and top 0, drawn onto 1024 × 1024.
  const [left, top] = [Math.floor((width - side) / 2), Math.floor((height - side) / 2)];
  context.drawImage(picture, left, top, side, side, 0, 0, canvas.width, canvas.height);

  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/webp', 0.92));
  if (!blob) throw new Error('Failed to process image.');
  // Safari can't write WebP and answers with a PNG.
  const extension = blob.type.replace('image/', '');
  return new File([blob], `${file.name.replace(/\.[^.]*$/, '')}.${extension}`, { type: blob.type });
}
