import { expect, test } from 'vitest';
import { reasonOfNpm } from './reasonOfNpm.mjs';

const NOT_BUILT = [
  'code 1',
  'path /home/anna/velmora/node_modules/better-sqlite3',
  'command failed',
  'command sh -c prebuild-install || node-gyp rebuild --release',
];
const GYP = [
  'prebuild-install warn install getaddrinfo ENOTFOUND github.com',
  'gyp info it worked if it ends with ok',
];

test.each([
  [
    'no Python',
    [
      ...NOT_BUILT,
      ...GYP,
      'gyp ERR! find Python ',
      'gyp ERR! stack Error: Could not find any Python installation to use',
    ],
    'Could not find any Python installation to use',
  ],
  [
    'no compiler',
    [
      ...NOT_BUILT,
      "make: Entering directory '/home/anna/velmora/node_modules/better-sqlite3/build'",
      ...GYP,
      'make: g++: No such file or directory',
      'make: *** [Release/obj.target/sqlite3.o] Error 127',
      'gyp ERR! stack Error: `make` failed with exit code: 2',
    ],
    'g++: No such file or directory',
  ],
  [
    'no internet',
    [
      'code ECONNREFUSED',
      'syscall connect',
      'errno ECONNREFUSED',
      'FetchError: request to http://127.0.0.1:1/ws failed, reason: connect ECONNREFUSED 127.0.0.1:1',
    ],
    'FetchError: request to http://127.0.0.1:1/ws failed, reason: connect ECONNREFUSED 127.0.0.1:1',
  ],
  ['nothing to tell', ['code 1'], undefined],
])('npm failed: %s', (_, lines, reason) => {
  expect(reasonOfNpm(lines.map((line) => `npm error ${line}\n`).join(''))).toBe(reason);
});

test('npm failed: full disk', () => {
  const output = [
    'npm warn tar TAR_ENTRY_ERROR ENOSPC: no space left on device, write',
    'npm error A complete log of this run can be found in: /home/anna/.npm/_logs/debug-0.log',
  ];
  expect(reasonOfNpm(output.join('\n'))).toBe('no space left on device');
});
