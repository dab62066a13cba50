import { expect, test, vi } from 'vitest';
import { logger } from './logger';
import { hasSensitiveUrlCredentials, sanitizeError, sanitizeUrl } from './redaction';

test.each([
  [
    'http://alice:s3cret@host.example:8080/live/alice/s3cret/1.ts?token=abc&page=2',
    'http://***:***@***/live/***/***/1.ts?token=***&page=2',
  ],
  ['http://host.example/a?Token=abc&PASSWORD=x&Token=y', 'http://***/a?Token=***&PASSWORD=***'],
  ['http://host.example/live/alice/s3cret', 'http://***/live/***/***'],
  ['http://host.example/live/alice', 'http://***/live/alice'],
  ['http://host.example/vod/alice/s3cret/1.mp4', 'http://***/vod/alice/s3cret/1.mp4'],
  [
    'Error: Request to http://alice:s3cret@host.example/live/alice/s3cret/1.ts failed',
    'Error: Request to http://***/live/***/***/1.ts failed',
  ],
  ['Error:http://alice:s3cret@host.example/', 'Error:http://***/'],
  [
    '#EXTM3U x http://host.example:80/get.php?username=alice&password=s3cret&type=m3u',
    '#EXTM3U x http://***/get.php?username=***&password=***&type=m3u',
  ],
  [
    String.raw`bad JSON: {"url":"http:\/\/host.example:80\/live\/alice\/s3cret\/1.ts"`,
    'bad JSON: {"url":"http://***/live/***/***/1.ts"',
  ],
  ['http://host.example/alice/s3cret/55.ts', 'http://***/***/***/55.ts'],
  ['http://host.example:80/alice/s3cret/55?a=1', 'http://***/***/***/55?a=1'],
  ['http://host.example/vod/2024/55.mp4', 'http://***/vod/2024/55.mp4'],
  ['http://host.example/pictures/large/one.png', 'http://***/pictures/large/one.png'],
  ['404 for http://host.example/alice/s3cret/55.ts.', '404 for http://***/***/***/55.ts.'],
  ['404 for http://host.example/vod/2024/55.mp4', '404 for http://***/vod/2024/55.mp4'],
  [
    'http://proxy/?page=2&url=http://host/alice/s3cret/55.ts',
    'http://***/?page=2&url=http://***/***/***/55.ts',
  ],
  ['http://proxy/http://alice:s3cret@host/guide.xml', 'http://***/http://***:***@***/guide.xml'],
  [
    'http://proxy/?token=abc&url=http%3A%2F%2Fhost%2Flive%2Falice%2Fs3cret%2F1.ts',
    'http://***/?token=***&url=http%3A%2F%2F***%2Flive%2F***%2F***%2F1.ts',
  ],
  ['no answer from /get?url=http%3A%2F%2Fhost%2Falice%2Fs3cret%2', 'no answer from /get?url=***'],
  ['cannot open rtsp://alice:s3cret@host/1', 'cannot open rtsp://***@host/1'],
  ['refused: token=abc and all that follows', 'refused: token=***'],
  ['Error: no such channel', 'Error: no such channel'],
  ['', ''],
])('%s is logged as %s', (text, expected) => {
  expect(sanitizeUrl(text)).toBe(expected);
});

test.each([
  ['  ', false],
  ['http://alice@host.example/', true],
  ['http://host.example/xmltv.php?Password=x', true],
  ['http://host.example/guide.xml?lang=en', false],
  ['host.example/guide?apikey=1', true],
  ['see http://alice:s3cret@host.example/', true],
  ['see http://alice@host.example/', false],
])('credentials in "%s": %s', (text, expected) => {
  expect(hasSensitiveUrlCredentials(text)).toBe(expected);
});

test('a copy is bounded, shows shared references once and survives fields that cannot be read', () => {
  const date = new Date(0);
  const shared = { url: 'http://host.example/' };
  const cyclic: Record<string, unknown> = { date, pair: [shared, shared] };
  cyclic.self = cyclic;
  expect(sanitizeError(cyclic)).toEqual({
    date,
    pair: [{ url: 'http://***/' }, '[Circular]'],
    self: '[Circular]',
  });
  expect((sanitizeError(cyclic) as typeof cyclic).date).toBe(date);

  const wide = Object.fromEntries(Array.from({ length: 81 }, (_, index) => [`field${index}`, index]));
  const copy = sanitizeError(wide) as Record<string, unknown>;
  expect(Object.keys(copy)).toHaveLength(81);
  expect(copy).toMatchObject({ field79: 79, __truncatedKeys: 1 });

  expect(sanitizeError([[[[[[['deep']]]]]]])).toEqual([[[[[['[MaxDepth]']]]]]]);
  const unreadable = Object.defineProperty({}, 'token', { enumerable: true, get: () => expect.fail() });
  expect(sanitizeError(unreadable)).toEqual({ token: '[Unavailable]' });
});

test('an error keeps its name and fields, without the login in them', () => {
  class PortalError extends Error {
    override name = 'PortalError';
    code = 'refused';
    url = 'http://alice:s3cret@host.example/';
  }
  const copy = sanitizeError(new PortalError('GET http://host.example/?token=abc')) as PortalError;
  expect(copy.constructor).toBe(Error);
  expect({ ...copy, message: copy.message }).toEqual({
    name: 'PortalError',
    message: 'GET http://***/?token=***',
    code: 'refused',
    url: 'http://***:***@***/',
  });
  expect(copy.stack).not.toContain('abc');
});

test('the logger prints redacted warnings only, and a value that was redacted before stays as it was', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const log = vi.spyOn(console, 'log');
  logger.log('http://host.example/');
  logger.warn('[EPG]', sanitizeError({ items: Array.from({ length: 60 }, () => 'token=abc') }));
  expect(log).not.toHaveBeenCalled();
  expect(warn.mock.calls).toEqual([
    ['[EPG]', { items: [...Array.from({ length: 50 }, () => 'token=***'), '[+10 more]'] }],
  ]);
});
