import { findChromium } from '../findChromium.mjs';
import { installOnDebian } from './installOnDebian.mjs';
import { wayToGet } from './wayToGet.mjs';

/** Without Chromium the app runs all the same, and waits at its address for any browser. */
export function installBrowser() {
  if (findChromium()) return;
  installOnDebian('chromium', "for the app's window");
  if (!findChromium()) console.log(howToGetBrowser());
}

export function howToGetBrowser(environment = process.env) {
  const otherNames = { brew: '--cask google-chrome', winget: 'Google.Chrome' };
  const way = wayToGet('chromium', { page: 'https://www.chromium.org', otherNames }, environment);
  return `The app's window needs Chromium, which is missing here. ${way}`;
}
