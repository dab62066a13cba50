import { findConverter } from '../media/convert/findConverter.mjs';
import { installOnDebian } from './installOnDebian.mjs';
import { wayToGet } from './wayToGet.mjs';

/** Without ffmpeg the app starts all the same, and plays what the browser can. */
export function installConverter() {
  if (findConverter()) return;
  installOnDebian('ffmpeg', 'for films and channels that no browser plays');
  if (!findConverter()) console.log(howToGetConverter());
}

export function howToGetConverter(environment = process.env) {
  const way = wayToGet('ffmpeg', { page: 'https://ffmpeg.org' }, environment);
  return `Some films and channels need ffmpeg, which is missing here. ${way}`;
}
