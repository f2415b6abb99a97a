/** Larger images are scaled down: detection is faster and just as reliable. */
const maxSide = 1600;

/** Decodes the QR code in an image or camera frame; null if there is none. */
export async function readQrCode(image: ImageBitmapSource): Promise<string | null> {
  const [{ default: findCode }, bitmap] = await Promise.all([import('jsqr'), createImageBitmap(image)]);
  const scale = Math.min(1, maxSide / Math.max(bitmap.width, bitmap.height));
  const width = Math.ceil(bitmap.width * scale);
  const height = Math.ceil(bitmap.height * scale);
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  // Transparent pixels would otherwise count as black, like the code itself.
  context.fillStyle = 'white';
  context.fillRect(0, 0, width, height);
  context.drawImage(bitmap, 0, 0, width, height);
  bitmap.close();
  return findCode(context.getImageData(0, 0, width, height).data, width, height)?.data || null;
}
