import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, readlinkSync, unlinkSync } from 'node:fs';
import { homedir, hostname } from 'node:os';
import { join } from 'node:path';
import { findSnap } from '../findSnap.mjs';

/**
 * Where the browser keeps its own data for the window. A snap cannot write to ours, which lie in a hidden folder.
 * @param {string} chromium
 * @param {string} data
 */
export function profileFolder(chromium, data, home = homedir()) {
  const snap = findSnap(chromium);
  if (!snap) return join(data, 'browser');
  const name = createHash('sha256').update(data).digest('hex').slice(0, 16);
  return join(home, 'snap', snap.name, 'common', `velmora-${name}`);
}

/**
 * Makes the folder ready for a browser that has it for itself.
 * @param {string} profile
 */
export function prepareProfile(profile) {
  mkdirSync(profile, { recursive: true, mode: 0o700 });
  const lock = join(profile, 'SingletonLock');
  try {
    const [, computer, id] = /^(.*)-(\d+)$/.exec(readlinkSync(lock)) ?? [];
    // A browser that had no time to end well leaves its lock. Where the computer has another name since, the next one
    // shows no window, but asks whether the folder is in use elsewhere.
    if (computer !== hostname()) unlinkSync(lock);
    // One without a pipe outlives a host that was killed. It would take the new window over, whose end nobody would hear of.
    else if (readFileSync(`/proc/${id}/cmdline`, 'utf8').includes(profile))
      process.kill(Number(id), 'SIGKILL');
  } catch {
    // There is none, or its browser has gone.
  }
}
