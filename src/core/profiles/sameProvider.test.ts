/*
 * Checks when two profiles count as one login or at least as one account. Each row gives two
 * profiles and the strongest match expected, and one test body completes both and puts them
 * through loginOf and isSameAccount.
 */
import { expect, test } from 'vitest';
import type { ProviderProfile } from '../providerProfile';
import { isSameAccount, loginOf } from './sameProvider';

const account: Partial<ProviderProfile> = { type: 'xtream', username: 'anna', password: 'old' };
const list = (address: string): Partial<ProviderProfile> => ({ type: 'm3u', url: address });

test.each<[string, Partial<ProviderProfile>, Partial<ProviderProfile>, 'login' | 'account' | 'no']>([
  [
    'a slash',
    { ...account, url: 'http://tv.example:8080/' },
    { ...account, url: 'http://tv.example:8080' },
    'login',
  ],
  [
    'the usual port',
    { ...account, url: 'http://tv.example:80' },
    { ...account, url: 'http://tv.example' },
    'login',
  ],
  [
    'capitals',
    { ...account, url: 'HTTP://TV.Example' },
    { ...account, serverUrl: ' http://tv.example ' },
    'login',
  ],
  [
    'another port',
    { ...account, url: 'http://tv.example:81' },
    { ...account, url: 'http://tv.example' },
    'no',
  ],
  [
    'a new password',
    { ...account, url: 'http://tv.example/' },
    { ...account, url: 'http://tv.example', password: 'new' },
    'account',
  ],
  [
    'another kind of connection, and its port',
    { ...account, url: 'https://tv.example' },
    { ...account, url: 'http://tv.example:8080', password: 'new' },
    'account',
  ],
  [
    'another kind of connection, and another user',
    { ...account, url: 'https://tv.example' },
    { ...account, url: 'http://tv.example', username: 'ben' },
    'no',
  ],
  [
    'another port of the same kind',
    { ...account, url: 'https://tv.example:8443' },
    { ...account, url: 'https://tv.example' },
    'no',
  ],
  [
    'another user',
    { ...account, url: 'http://tv.example' },
    { ...account, url: 'http://tv.example', username: 'ben' },
    'no',
  ],
  [
    'a list with a new password',
    list('http://tv.example/get.php?username=a&password=b&type=m3u_plus'),
    list('http://TV.example/get.php?username=a&password=c&type=m3u_plus'),
    'account',
  ],
  [
    'a list of another user',
    list('http://tv.example/get.php?username=a&password=b'),
    list('http://tv.example/get.php?username=b&password=b'),
    'no',
  ],
  [
    'a list with another kind of connection',
    list('https://tv.example/a.m3u'),
    list('http://tv.example/a.m3u'),
    'account',
  ],
  [
    'a portal with another kind of connection',
    { type: 'stalker', url: 'https://tv.example/c' },
    { type: 'stalker', url: 'http://tv.example:8080/c/' },
    'account',
  ],
  [
    'a portal whose script was typed in, too',
    { type: 'stalker', url: 'https://tv.example/', portalEndpoint: 'https://tv.example/portal.php' },
    { type: 'stalker', url: 'http://tv.example/', portalEndpoint: 'http://tv.example:8080/portal.php' },
    'account',
  ],
  ['a list in capitals', list('http://tv.example/List.m3u'), list('http://tv.example/list.m3u'), 'no'],
  [
    'a list that only has a password',
    list('http://tv.example/?password=b'),
    list('http://tv.example/?password=c'),
    'no',
  ],
  ['another kind', list('http://tv.example'), { type: 'linkvane', url: 'http://tv.example' }, 'no'],
])('with %s it is the same provider: %4$s', (_, one, other, expected) => {
  // Both get the same id and name, which do not enter the compared texts, so the result rests on
  // the fields of the row.
  const [here, there] = [one, other].map((each) => ({ id: 'p', name: 'TV', ...each }) as ProviderProfile);
  const isSame = {
    login: loginOf(here!) === loginOf(there!),
    account: isSameAccount(here!, there!),
  };
  // 'account' also demands that the logins differ: it expects false and true, against true twice
  // for 'login' and false twice for 'no'.
  expect(isSame).toEqual({ login: expected === 'login', account: expected !== 'no' });
});
