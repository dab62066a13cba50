import { findProgram } from '../findProgram.mjs';
import { findConverter } from '../media/convert/findConverter.mjs';
import { debianCommand, installOnDebian } from './installOnDebian.mjs';

/** By the program that installs others, where it is the usual one. */
const COMMANDS = {
  'apt-get': `sudo ${debianCommand('ffmpeg')}`,
  dnf: 'sudo dnf install ffmpeg',
  pacman: 'sudo pacman -S ffmpeg',
  zypper: 'sudo zypper install ffmpeg',
  apk: 'sudo apk add ffmpeg',
  brew: 'brew install ffmpeg',
  winget: 'winget install ffmpeg',
};

/** Without ffmpeg the app starts all the same, and plays what the browser can. */
export function installConverter() {
  if (findConverter()) return;
  installOnDebian('ffmpeg', 'for films and channels that no browser plays');
  if (!findConverter()) console.log(howToGetConverter());
}

export function howToGetConverter(environment = process.env) {
  const command = Object.entries(COMMANDS).find(([program]) => findProgram([program], environment))?.[1];
  const way = command ? `Get it with: ${command}` : 'It can be had from https://ffmpeg.org';
  return `Some films and channels need ffmpeg, which is missing here. ${way}`;
}
