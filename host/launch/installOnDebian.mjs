import { spawnSync } from 'node:child_process';
import { findProgram } from '../findProgram.mjs';

/**
 * Installs a package of the system, which root can do there without asking anybody. Does nothing elsewhere.
 * @param {string} name
 * @param {string} purpose
 */
export function installOnDebian(name, purpose) {
  if (process.getuid?.() !== 0 || !findProgram(['apt-get'])) return;
  console.log(`Installing ${name} ${purpose} (once) …`);
  spawnSync(`apt-get update && apt-get install -y ${name}`, {
    shell: true,
    stdio: ['ignore', 'ignore', 'inherit'],
  });
}
