import { findProgram } from '../findProgram.mjs';

/** By the program that installs others, where it is the usual one. */
const COMMANDS = {
  'apt-get': 'sudo apt-get install -y',
  dnf: 'sudo dnf install',
  pacman: 'sudo pacman -S',
  zypper: 'sudo zypper install',
  apk: 'sudo apk add',
  brew: 'brew install',
  winget: 'winget install',
};

/**
 * One sentence that a person can follow on this computer.
 * @param {string} name of the package
 * @param {{ page: string, otherNames?: Partial<Record<keyof typeof COMMANDS, string>> }} where
 */
export function wayToGet(
  name,
  { page, otherNames = {} },
  environment = process.env,
  platform = process.platform,
) {
  for (const [program, command] of Object.entries(COMMANDS)) {
    if (!findProgram([program], environment)) continue;
    return `Get it with: ${command} ${otherNames[/** @type {keyof typeof COMMANDS} */ (program)] ?? name}`;
  }
  // What lies on those pages for a Mac is neither on its PATH afterwards nor opened without a fight.
  if (platform === 'darwin')
    return `Get Homebrew from https://brew.sh first, and then: ${COMMANDS.brew} ${otherNames.brew ?? name}`;
  return `It can be had from ${page}`;
}
