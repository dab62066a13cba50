import { pictureAddress } from './pictureAddress';

/** Loads a picture of the web ahead of its use; rejects when it cannot be had. */
export async function prefetchImage(url: string): Promise<void> {
  if (!/^https?:/i.test(url)) return;
  const image = new window.Image();
  image.crossOrigin = 'use-credentials';
  image.src = pictureAddress(url);
  await image.decode();
}
