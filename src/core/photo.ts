/** Twice what the service keeps, so that a part that is cut out stays sharp. */
const LARGEST_SIDE = 2560;
const LARGEST_FILE = 8_000_000;

/** Draws a photo smaller that would be too large to send; others stay as they are. */
export async function shrinkPhoto(file: Blob): Promise<Blob> {
  const image = new Image();
  image.src = URL.createObjectURL(file);
  try {
    await image.decode();
    const { naturalWidth: width, naturalHeight: height } = image;
    const scale = Math.min(1, LARGEST_SIDE / Math.max(width, height));
    if (scale === 1 && file.size <= LARGEST_FILE) return file;
    return await drawPhoto(image, Math.round(width * scale), Math.round(height * scale));
  } finally {
    URL.revokeObjectURL(image.src);
  }
}

function drawPhoto(image: HTMLImageElement, width: number, height: number): Promise<Blob> {
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, width);
  canvas.height = Math.max(1, height);
  const surface = canvas.getContext('2d') as CanvasRenderingContext2D;
  surface.imageSmoothingQuality = 'high';
  surface.fillStyle = 'white';
  surface.fillRect(0, 0, canvas.width, canvas.height);
  surface.drawImage(image, 0, 0, canvas.width, canvas.height);
  return new Promise((resolve, reject) => {
    const take = (blob: Blob | null): void =>
      blob ? resolve(blob) : reject(new Error('The browser could not draw the photo smaller.'));
    canvas.toBlob(take, 'image/jpeg', 0.9);
  });
}
