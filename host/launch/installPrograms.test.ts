import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { findConverter } from '../media/convert/findConverter.mjs';
import { howToGetBrowser } from './installBrowser.mjs';
import { howToGetConverter } from './installConverter.mjs';
import { installOnDebian } from './installOnDebian.mjs';
import { wayToGet } from './wayToGet.mjs';

function computerWith(...programs: string[]) {
  const PATH = mkdtempSync(join(tmpdir(), 'velmora-programs-'));
  for (const program of programs) writeFileSync(join(PATH, program), '', { mode: 0o755 });
  return { PATH };
}

test('the converter is there when both of its programs are', () => {
  expect(findConverter(computerWith('ffmpeg'))).toBeNull();
  const both = computerWith('ffmpeg', 'ffprobe');
  expect(findConverter(both)?.ffprobe).toBe(join(both.PATH, 'ffprobe'));
});

test.each([
  ['apt-get', /: sudo apt-get install -y ffmpeg$/, /: sudo apt-get install -y chromium$/],
  ['brew', /: brew install ffmpeg$/, /: brew install --cask google-chrome$/],
  ['make', /https:\/\/ffmpeg\.org$/, /https:\/\/www\.chromium\.org$/],
])('a computer with %s is told how to get what is missing', (program, converter, browser) => {
  expect(howToGetConverter(computerWith(program))).toMatch(converter);
  expect(howToGetBrowser(computerWith(program), 'ID=debian')).toMatch(browser);
});

test('a Mac as it comes is told how to get what installs the rest', () => {
  const where = { page: 'https://ffmpeg.org' };
  expect(wayToGet('ffmpeg', where, computerWith(), 'darwin')).toMatch(/brew\.sh .*: brew install ffmpeg$/);
});

test.each([
  ['Ubuntu', 'NAME="Ubuntu"\nID=ubuntu\nID_LIKE=debian\n', ['apt-get', 'snap'], 'sudo snap install chromium'],
  ['its kin', 'ID=zorin\nID_LIKE="ubuntu debian"\n', ['apt-get', 'snap'], 'sudo snap install chromium'],
  [
    'its kin without snaps',
    'ID=linuxmint\nID_LIKE=ubuntu\n',
    ['apt-get'],
    'sudo apt-get install -y chromium',
  ],
  ['Debian with snaps', 'ID=debian\n', ['apt-get', 'snap'], 'sudo apt-get install -y chromium'],
])('the way to get a browser works on %s', (_name, system, programs, command) => {
  expect(howToGetBrowser(computerWith(...programs), system)).toMatch(new RegExp(`: ${command}$`));
});

test('a program is installed once the system has looked for its own updates', () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-programs-'));
  const [calls, refusals] = [join(folder, 'calls'), join(folder, 'refusals')];
  const aptGet = `#!/bin/sh
echo "$*" >> ${calls}
[ "$1" = install ] || [ -e ${refusals} ] && exit
touch ${refusals}
echo 'E: Could not get lock /var/lib/apt/lists/lock. It is held by process 7 (apt-get)' >&2
exit 100`;
  writeFileSync(join(folder, 'apt-get'), aptGet, { mode: 0o755 });
  writeFileSync(join(folder, 'sleep'), '#!/bin/sh', { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  vi.spyOn(process, 'getuid').mockReturnValue(0);
  installOnDebian('chromium', 'for a test');
  const waits = expect.stringMatching(/^install .*Lock::Timeout=\d+ -y chromium$/);
  expect(readFileSync(calls, 'utf8').trim().split('\n')).toEqual(['update', 'update', waits]);
});
