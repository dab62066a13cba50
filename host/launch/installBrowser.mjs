import { readFileSync } from 'node:fs';
import { findChromium } from '../findChromium.mjs';
import { findProgram } from '../findProgram.mjs';
import { installOnDebian } from './installOnDebian.mjs';
import { wayToGet } from './wayToGet.mjs';

/** Without Chromium the app runs all the same, and waits at its address for any browser. */
export function installBrowser() {
  if (findChromium()) return;
  if (!comesAsSnap()) installOnDebian('chromium', "for the app's window");
  if (!findChromium()) console.log(howToGetBrowser());
}

export function howToGetBrowser(environment = process.env, system = describeSystem()) {
  const otherNames = { brew: '--cask google-chrome', winget: 'Google.Chrome' };
  const way = comesAsSnap(environment, system)
    ? 'Get it with: sudo snap install chromium'
    : wayToGet('chromium', { page: 'https://www.chromium.org', otherNames }, environment);
  return `The app's window needs Chromium, which is missing here. ${way}`;
}

/** Ubuntu has no other Chromium, nor have the systems that are made from it, unless they do without snaps. */
function comesAsSnap(environment = process.env, system = describeSystem()) {
  if (/^ID="?ubuntu\b/m.test(system)) return true;
  return /^ID_LIKE=.*\bubuntu\b/m.test(system) && findProgram(['snap'], environment) !== null;
}

function describeSystem() {
  try {
    return readFileSync('/etc/os-release', 'utf8');
  } catch {
    return '';
  }
}
