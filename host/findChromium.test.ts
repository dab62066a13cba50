import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { findChromium } from './findChromium.mjs';
import { findSnap } from './findSnap.mjs';

let root: string;

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'velmora-system-'));
  return () => rmSync(root, { recursive: true });
});

const PROGRAM = '\x7fELF';
const UBUNTU = {
  'usr/bin/snap': PROGRAM,
  'snap/bin/chromium': '-> usr/bin/snap',
};
const ubuntuScript = (root: string) => `#!/bin/sh

if ! [ -x ${root}/snap/bin/chromium ]; then
    echo "Command '$0' requires the chromium snap to be installed." >&2
    exit 1
fi

exec ${root}/snap/bin/chromium "$@"
`;

/** Fills the made-up system. What begins with an arrow is a link, "script" the one that stands for the snap on Ubuntu. */
function install(files: Record<string, string>) {
  for (const [name, content] of Object.entries(files)) {
    const path = join(root, name);
    mkdirSync(dirname(path), { recursive: true });
    if (content.startsWith('-> ')) symlinkSync(join(root, content.slice(3)), path);
    else writeFileSync(path, content === 'script' ? ubuntuScript(root) : content, { mode: 0o755 });
  }
  return { PATH: ['usr/local/bin', 'usr/bin', 'snap/bin'].map((folder) => join(root, folder)).join(':') };
}

test.each<[string, Record<string, string>, found: string | null, snap: string | null]>([
  [
    'a browser of the system',
    { 'usr/bin/chromium': '#!/bin/sh\nexec /usr/lib/chromium' },
    'usr/bin/chromium',
    null,
  ],
  ['a snap', UBUNTU, 'snap/bin/chromium', 'chromium'],
  [
    "Ubuntu's script",
    { ...UBUNTU, 'usr/bin/chromium-browser': 'script' },
    'usr/bin/chromium-browser',
    'chromium',
  ],
  ["Ubuntu's script without its snap", { 'usr/bin/chromium-browser': 'script' }, null, null],
  [
    'a link to a command of a snap that has several, installed twice',
    {
      ...UBUNTU,
      'snap/bin/edge_2.beta': '-> usr/bin/snap',
      'usr/local/bin/chrome': '-> snap/bin/edge_2.beta',
    },
    'usr/local/bin/chrome',
    'edge_2',
  ],
  [
    'a link of its own to what runs snaps',
    { ...UBUNTU, 'usr/bin/chrome': '-> usr/bin/snap' },
    'usr/bin/chrome',
    'chrome',
  ],
  [
    'a snap and, behind it, a browser without limits',
    {
      ...UBUNTU,
      'usr/bin/chromium-browser': 'script',
      'opt/chrome': PROGRAM,
      'usr/bin/google-chrome': '-> opt/chrome',
    },
    'usr/bin/google-chrome',
    null,
  ],
  ['no browser', {}, null, null],
])('the browser is found, and known as a snap or not: %s', (_name, files, found, snap) => {
  const browser = findChromium(install(files));
  expect(browser).toBe(found && join(root, found));
  expect(browser && (findSnap(browser)?.name ?? null)).toBe(snap);
});

test('VELMORA_CHROMIUM wins, by its path or its name, also where it names a snap', () => {
  const environment = install({ ...UBUNTU, 'usr/bin/google-chrome': PROGRAM });
  const snap = join(root, 'snap/bin/chromium');
  for (const VELMORA_CHROMIUM of [snap, 'chromium'])
    expect(findChromium({ ...environment, VELMORA_CHROMIUM })).toBe(snap);
});
