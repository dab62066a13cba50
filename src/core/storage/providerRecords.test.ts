import { expect, test } from 'vitest';
import { AsyncStorage } from './asyncStorage';
import {
  clearM3UIdentityMigrationStateForProfile,
  getM3UIdentityMigrationKey,
  loadM3UIdentityMigrationKeys,
  persistM3UIdentityMigrationKeys,
} from './m3uIdentityMigrationState';
import {
  parsePendingProviderProfileInvalidations,
  persistPendingProviderProfileInvalidations,
} from './pendingProviderProfileInvalidations';

const INVALIDATIONS = 'vl.v6.providers.pending-invalidation';
const MIGRATIONS = 'vl.v6.m3u.identity-migrations';

test('pending invalidations are stored sorted, once each, and not at all when there are none', async () => {
  await persistPendingProviderProfileInvalidations(['b', 'a', 'a', ' ', 7]);
  expect(await AsyncStorage.getItem(INVALIDATIONS)).toBe('["a","b"]');
  await persistPendingProviderProfileInvalidations(new Set());
  expect(await AsyncStorage.getItem(INVALIDATIONS)).toBeNull();
  for (const text of ['{"a":1}', 'a', '', null]) {
    expect(parsePendingProviderProfileInvalidations(text)).toEqual(new Set());
  }
});

test('one identity migration is remembered for each profile', async () => {
  const key = getM3UIdentityMigrationKey('tv', 'abc');
  expect(key).toBe('tv\x001a47e90b58756287');
  await persistM3UIdentityMigrationKeys(['tv\0old', key, '__proto__\0f', 'none', '\0none', 'none\0']);
  expect(await loadM3UIdentityMigrationKeys()).toEqual(new Set([key, '__proto__\0f']));
  await clearM3UIdentityMigrationStateForProfile('__proto__');
  await clearM3UIdentityMigrationStateForProfile('tv');
  expect(await AsyncStorage.getItem(MIGRATIONS)).toBeNull();
  await persistM3UIdentityMigrationKeys([]);
  expect(await AsyncStorage.getItem(MIGRATIONS)).toBe('{}');
});

test('a profile that goes takes no mark with it that another one gets meanwhile', async () => {
  const gone = getM3UIdentityMigrationKey('gone', 'abc');
  const fresh = getM3UIdentityMigrationKey('new', 'abc');
  await persistM3UIdentityMigrationKeys([gone]);
  await Promise.all([
    clearM3UIdentityMigrationStateForProfile('gone'),
    persistM3UIdentityMigrationKeys([gone, fresh]),
  ]);
  expect(await loadM3UIdentityMigrationKeys()).toContain(fresh);
});
