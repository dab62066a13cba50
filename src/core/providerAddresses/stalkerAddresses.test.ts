import { expect, test } from 'vitest';
import {
  normalizeMacAddress,
  normalizeStalkerEndpointUrl,
  normalizeStalkerPortalUrl,
  normalizeStalkerSourceIdentity,
  stalkerPortalCandidates,
} from './stalkerAddresses';

test.each([
  ['http://Portal.example/stalker_portal/server/load.php', 'http://portal.example'],
  ['http://portal.example/c/', 'http://portal.example'],
  ['https://user:pw@portal.example:443//portal.php?x=1#y', 'https://portal.example'],
  ['http://portal.example:8080/stalker_portal/c/', 'http://portal.example:8080/stalker_portal'],
  [' http://portal.example/tv//index.php ', 'http://portal.example/tv'],
])('the portal behind %s is %s', (typed, portal) => {
  expect(normalizeStalkerPortalUrl(typed)).toBe(portal);
});

test('what is no portal, endpoint or device address is refused by its code', () => {
  expect(() => normalizeStalkerPortalUrl('portal.example/c')).toThrow('invalid-portal-url');
  expect(() => normalizeStalkerPortalUrl('ftp://portal.example/c')).toThrow('invalid-portal-url');
  expect(() => normalizeStalkerEndpointUrl('http://portal.example/c/')).toThrow('invalid-portal-endpoint');
  for (const mac of ['001A79AB12', '001A79AB12CDE', '00:1A:79:AB:12:CG', '00 1A 79 AB 12 CD', 42]) {
    expect(() => normalizeMacAddress(mac)).toThrow('invalid-mac');
  }
});

test('a typed endpoint is tried first and once', () => {
  const derived = [
    'portal.php',
    'server/load.php',
    'stalker_portal/server/load.php',
    'c/server/load.php',
  ].map((path) => `http://portal.example/${path}`);
  const [first, second, ...others] = derived;
  expect(stalkerPortalCandidates('http://portal.example/c/')).toEqual(derived);
  expect(stalkerPortalCandidates('http://portal.example/server/load.php?a=1')).toEqual([
    second,
    first,
    ...others,
  ]);
  expect(stalkerPortalCandidates('http://portal.example/api.php')).toEqual([
    'http://portal.example/api.php',
    ...derived,
  ]);
});

test('the identity of a source follows portal, endpoint and device, not how they were typed', () => {
  const identity = normalizeStalkerSourceIdentity('http://portal.example/c/', '00-1a-79-ab-12-cd');
  expect(identity).toMatch(/^stalker:[\da-f]{16}$/);
  expect(normalizeStalkerSourceIdentity('http://PORTAL.example/portal.php?x', '001A.79AB.12CD')).toBe(
    identity,
  );
  const others = [
    normalizeStalkerSourceIdentity('http://other.example', '00:1A:79:AB:12:CD'),
    normalizeStalkerSourceIdentity('http://portal.example', '00:1A:79:AB:12:CE'),
    normalizeStalkerSourceIdentity(
      'http://portal.example',
      '00:1A:79:AB:12:CD',
      'http://portal.example/a.php',
    ),
  ];
  expect(new Set([identity, ...others]).size).toBe(4);
});
