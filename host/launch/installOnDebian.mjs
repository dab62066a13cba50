import { spawnSync } from 'node:child_process';
import { findProgram } from '../findProgram.mjs';

/** Most systems look for updates soon after they have started, and let nobody else install anything for some minutes. */
const INSTALL = `
  for look in $(seq 120); do
    errors=$(apt-get update 2>&1 >/dev/null)
    case $errors in *lists/lock*) sleep 5 ;; *) break ;; esac
  done
  apt-get install -o DPkg::Lock::Timeout=600 -y "$0" || echo "$errors" >&2
`;

/**
 * Installs a package of the system, which root can do there without asking anybody. Does nothing elsewhere.
 * @param {string} name
 * @param {string} purpose
 */
export function installOnDebian(name, purpose) {
  if (process.getuid?.() !== 0 || !findProgram(['apt-get'])) return;
  console.log(`Installing ${name} ${purpose} (once) …`);
  spawnSync('sh', ['-c', INSTALL, name], { stdio: ['ignore', 'ignore', 'inherit'] });
}
