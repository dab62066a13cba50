/*
 * Checks which guide addresses are accepted, how the address of an Xtream server's own guide is
 * built, and how sources are counted.
 */
import { expect, test } from 'vitest';
import type { ProviderProfile } from '../providerProfile';
import {
  getConfiguredEpgSourceCount,
  getProviderPrimaryEpgUrl,
  normalizeAdditionalEpgUrls,
  withPrimaryEpgUrl,
} from './epgSourceUrls';

const profile = (fields: Partial<ProviderProfile>): ProviderProfile => ({
  id: 'p',
  name: 'Provider',
  type: 'm3u',
  ...fields,
});

test('guide addresses are those of the web, each once, as they were typed', () => {
  const typed = [' HTTP://Guide.example/a.xml ', 'ftp://guide.example', 4, 'http://guide.example/A.xml', ''];
  // The first spelling wins over a later one that differs only in letter case.
  expect(normalizeAdditionalEpgUrls(typed)).toEqual(['HTTP://Guide.example/a.xml']);
  expect(normalizeAdditionalEpgUrls('http://guide.example')).toEqual([]);
});

test.each<[Partial<ProviderProfile>, string | undefined]>([
  [
    { type: 'xtream', url: ' http://tv.example:80// ', username: 'a&b c', password: 'p?\uD800' },
    'http://tv.example:80/xmltv.php?username=a%26b%20c&password=p%3F%EF%BF%BD',
  ],
  [
    { type: 'xtream', url: '', serverUrl: 'http://tv.example', username: 'a', epgUrl: 'none' },
    'http://tv.example/xmltv.php?username=a&password=',
  ],
  [
    { type: 'xtream', url: 'http://tv.example', username: 'a', epgUrl: ' http://g.example ' },
    'http://g.example',
  ],
  [{ type: 'xtream', url: 'tv.example', username: 'a' }, undefined],
  [{ type: 'xtream', url: ' // ', username: 'a' }, undefined],
  [{ type: 'xtream', url: 'http://tv.example' }, undefined],
  [{ type: 'm3u', url: 'http://tv.example', username: 'a' }, undefined],
])('the guide of %o is at %s', (fields, url) => {
  expect(getProviderPrimaryEpgUrl(profile(fields))).toBe(url);
});

test('sources are counted once across the profile and the settings', () => {
  const guide = 'http://g.example/';
  expect(getConfiguredEpgSourceCount(profile({}))).toBe(0);
  // A portal counts as one source even with no guide address in the profile.
  expect(getConfiguredEpgSourceCount(profile({ type: 'stalker' }))).toBe(1);
  // The additional guide and the global one merge into one, while the primary guide is counted
  // apart from them: 1 + 1.
  expect(getConfiguredEpgSourceCount(profile({ epgUrl: guide, additionalEpgUrls: [guide] }), [guide])).toBe(
    2,
  );
});

test('an address that is none takes the field away', () => {
  expect(withPrimaryEpgUrl(profile({ epgUrl: 'http://g.example' }), ' ')).toEqual(profile({}));
});
