import { findProgram, findPrograms, isExecutable } from './findProgram.mjs';
import { findSnap } from './findSnap.mjs';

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

/**
 * The first Chromium on the PATH, or the one that VELMORA_CHROMIUM names; null when there is none. One that may go
 * anywhere comes before a snap.
 */
export function findChromium(environment = process.env) {
  const chosen = environment.VELMORA_CHROMIUM;
  if (chosen) return findProgram([chosen], environment) ?? chosen;
  const browsers = [...findPrograms(NAMES, environment), ...PLACES.filter(isExecutable)];
  const snaps = browsers.filter(findSnap);
  return browsers.find((browser) => !snaps.includes(browser)) ?? snaps.find(isInstalled) ?? null;
}

/** @param {string} program */
const isInstalled = (program) => isExecutable(findSnap(program)?.command ?? program);
