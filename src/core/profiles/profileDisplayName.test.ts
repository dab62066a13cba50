/*
 * Checks which mark is added to profile names that are equal.
 */
import { expect, test } from 'vitest';
import type { ProviderProfile } from '../providerProfile';
import { getProfileDisplayName } from './profileDisplayName';

const profile = (id: string, fields: Partial<ProviderProfile>): ProviderProfile => ({
  id,
  name: 'Home',
  type: 'm3u',
  ...fields,
});

test('namesakes are told apart by host, user name or number', () => {
  const shared = 'http://www.tv.example:8080/get.php';
  const profiles = [
    profile('a', { url: 'second.example/list.m3u' }),
    profile('b', { name: ' home', type: 'xtream', url: shared, username: 'anna' }),
    profile('c', { type: 'xtream', url: shared, username: ' ben ' }),
    profile('d', { url: 'http://tv.example' }),
    profile('e', { url: 'http://[broken' }),
    profile('f', { name: '  ' }),
  ];
  // The numbers are places among the namesakes: d has a shared host and no user name, and the
  // address of e cannot be parsed.
  expect(profiles.map((each) => getProfileDisplayName(each, profiles))).toEqual([
    'Home · second.example',
    'home · anna',
    'Home · ben',
    'Home 4',
    'Home 5',
    'IPTV',
  ]);
  expect(getProfileDisplayName(profiles[0]!)).toBe('Home');
});
