import { expect, test } from 'vitest';
import { fingerprint } from '../../core/fingerprint';
import { getM3UItemMetadataSignature, resolveM3UItemIdentity } from './m3uItemIdentities';
import { resolveSourceItemIds } from './resolveSourceItemIds';
import {
  canonicalizeM3USeriesLocator,
  canonicalizeM3UStreamUrl,
  canonicalizeStreamLocator,
} from './streamLocator';

test('fingerprints are those that stored ids were made with', () => {
  expect(['', 'abc'].map(fingerprint)).toEqual(['811c9dc59e3779b9', '1a47e90b58756287']);
});

test.each([
  ['http://me:secret@Host:8080/live/name/secret/12345.m3u8?token=abc#top', 'http://host:8080/live/12345'],
  ['http://h/sub/Movie/678.mkv', 'http://h/sub/movie/678'],
  ['http://h/live/name/12345.mkv', 'http://h/live/name/12345.mkv'],
  ['http://h/live/name/secret/abc.mkv', 'http://h/live/name/secret/abc.mkv'],
  ['http://h//a//b/?b=2&a=1&Token=x&a=0', 'http://h/a/b?a=1&a=0&b=2'],
  ['http://h/a?flag', 'http://h/a?flag='],
  ['http://h/a?sid=1&exp=2', 'http://h/a'],
  ['http://h/a?#', 'http://h/a'],
  ['rtmp://HOST/a?', 'rtmp://host/a'],
  ['  /live/1.ts?TOKEN=x&a=1&&mac=2&b=3#top ', '/live/1.ts?a=1&b=3'],
  ['/a/?key=1&exp=2', '/a'],
])('a playlist address %s is known as %s', (address, known) => {
  expect(canonicalizeM3UStreamUrl(address)).toBe(known);
});

test('addresses that are not parsed whole are known as the same as those that are', () => {
  const servers = [
    'http://h',
    'HTTP://Host:80',
    'https://h:8080',
    'http://h:99999',
    'http://010.1',
    'http://bücher',
  ];
  const segments = [
    '',
    '.',
    '..',
    '%2E%2e',
    '.a',
    'a.b',
    'Live',
    'series',
    '12.ts',
    'é',
    "o'k",
    'a b',
    'a\\b',
    '%zz',
    '"',
  ];
  const queries = [
    '?',
    '?Token=x',
    "?b=o'k&a=1&&a=0&sid=2&flag",
    '?a=/../b?c',
    '?=%zz%C3%A9+1%262&%74oken=x',
    '?a b="é"<',
    '?a=~*(!)|',
    '??Token=x',
  ];
  for (const server of servers) {
    for (const first of segments) {
      for (const second of segments) {
        const address = `${server}/${first}/live/${second}/secret/12.ts`;
        const path = `${server}/${first}/${second}`;
        for (const plain of [address, path, ...queries.map((query) => path + query)]) {
          // Nothing but the parser takes the "#" for what it is.
          expect(canonicalizeM3UStreamUrl(plain)).toBe(canonicalizeM3UStreamUrl(`${plain}#`));
        }
      }
    }
  }
});

test.each([
  ['http://h/series/name/secret/1001.mkv', 'http://h/series'],
  ['http://h/x/Series/Name/season-2/e01.mkv', 'http://h/x/Series/Name'],
  ['http://h/shows/Name/S01/e01.mkv', 'http://h/shows/Name'],
  ['http://h/shows/Name/Season%201/e01.mkv', 'http://h/shows/Name/Season%201'],
  ['http://h/e01.mkv', 'http://h/'],
])('the episode %s belongs to %s', (address, folder) => {
  expect(canonicalizeM3USeriesLocator(address)).toBe(folder);
});

test('other sources keep the path and drop fewer names from texts', () => {
  expect(canonicalizeStreamLocator('http://H/live/n/s/1.ts//?sid=1')).toBe('http://h/live/n/s/1.ts');
  expect(canonicalizeStreamLocator('http://h//?a=1')).toBe('http://h/?a=1');
  expect(canonicalizeStreamLocator('/a?mac=1&token=2')).toBe('/a?mac=1');
});

test('the naming of an item tells entries of one address apart', () => {
  const live = { url: 'http://h/1', name: ' BBC  One', mediaType: 'live', group: 'UK  News' } as const;
  const signatures = [
    live,
    { ...live, tvgId: 'BBC1.uk', groupId: '7' },
    { ...live, mediaType: 'movie', tvgId: 'BBC1.uk' } as const,
    { ...live, mediaType: 'series' } as const,
    { ...live, mediaType: 'series', episodeNumber: 0 } as const,
  ].map(getM3UItemMetadataSignature);
  expect(signatures).toEqual([
    'live|bbc one|uk news',
    'live|bbc1.uk|7',
    'movie|bbc one|uk news',
    'series|bbc one|uk news',
    'series|bbc one|uk news||0',
  ]);
  const [first, same, other] = [
    live,
    { ...live, url: 'http://h/1?token=new' },
    { ...live, tvgId: 'BBC1.uk' },
  ].map((entry) => resolveM3UItemIdentity(entry).id);
  expect(first).toBe(`m3u:${fingerprint('http://h/1')}~${fingerprint('live|bbc one|uk news')}`);
  expect(same).toBe(first);
  expect(other).not.toBe(first);
});

test('a source’s own id wins over the fingerprint of its fields', () => {
  const entry = { kind: 'live', title: ' One ', seasonNumber: 1, streamLocator: 'http://h/1/?exp=1' };
  expect(resolveSourceItemIds([{ ...entry, stableProviderItemId: ' A:1 ' }, entry])).toEqual([
    'id:a%3A1',
    `fp:${fingerprint('live|one||1||http://h/1')}`,
  ]);
});
