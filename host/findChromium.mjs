import { findProgram, isExecutable } from './findProgram.mjs';

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'chrome',
  'microsoft-edge',
];

// Where browsers lie that are on no PATH.
const PLACES = [
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
  'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
];

/** The first Chromium on the PATH, or the one that VELMORA_CHROMIUM names; null when there is none. */
export function findChromium(environment = process.env) {
  if (environment.VELMORA_CHROMIUM) return environment.VELMORA_CHROMIUM;
  return findProgram(NAMES, environment) ?? PLACES.find(isExecutable) ?? null;
}
