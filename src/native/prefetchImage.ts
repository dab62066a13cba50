import { pictureAddress } from './pictureAddress';

/** Loads a picture ahead of its use; rejects when it cannot be had. */
export async function prefetchImage(url: string): Promise<void> {
  const image = new window.Image();
  image.crossOrigin = 'use-credentials';
  image.src = pictureAddress(url);
  await image.decode();
}
