/** Larger pictures are made smaller: codes are found sooner and no less often. */
const mostPixels = 1600;

/** The text of a QR code in a picture or a frame of the camera; nothing when there is none. */
export async function readQrCode(image: ImageBitmapSource): Promise<string | null> {
  const [{ default: findCode }, bitmap] = await Promise.all([import('jsqr'), createImageBitmap(image)]);
  const scale = Math.min(1, mostPixels / Math.max(bitmap.width, bitmap.height));
  const width = Math.ceil(bitmap.width * scale);
  const height = Math.ceil(bitmap.height * scale);
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  // Clear parts of a picture would otherwise count as black, like the code itself.
  context.fillStyle = 'white';
  context.fillRect(0, 0, width, height);
  context.drawImage(bitmap, 0, 0, width, height);
  bitmap.close();
  return findCode(context.getImageData(0, 0, width, height).data, width, height)?.data || null;
}
