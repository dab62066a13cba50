import { expect, test } from 'vitest';
import { AsyncStorage, getJsonItem } from '../../../core/storage/asyncStorage';
import {
  buildEpgGuidePreferenceScope,
  loadEpgGuideFavoritesOnly,
  saveEpgGuideFavoritesOnly,
} from './guidePreferences';

const KEY = 'vl.v4.epg.preferences';

test('each provider and all together keep their own choice, also when two are saved at once', async () => {
  await AsyncStorage.setItem(KEY, '{"later": 1}');
  const [one, none, all] = [
    { isAllProvidersScope: false, profileId: ' one ' },
    { isAllProvidersScope: false, profileId: null },
    { isAllProvidersScope: true, profileId: 'one' },
  ].map(buildEpgGuidePreferenceScope) as [string, string, string];
  await Promise.all([saveEpgGuideFavoritesOnly(one, true), saveEpgGuideFavoritesOnly(all, false)]);
  expect(await getJsonItem(KEY)).toEqual({
    later: 1,
    favoritesOnlyByScope: { 'profile:one': true, 'providers:all': false },
  });
  expect(await Promise.all([one, none, all].map(loadEpgGuideFavoritesOnly))).toEqual([true, false, false]);
});

test('a text that nobody can read counts as no choice, and the next one takes its place', async () => {
  await AsyncStorage.setItem(KEY, '{broken');
  expect(await loadEpgGuideFavoritesOnly('providers:all')).toBe(false);
  await saveEpgGuideFavoritesOnly('providers:all', true);
  expect(await loadEpgGuideFavoritesOnly('providers:all')).toBe(true);
});
