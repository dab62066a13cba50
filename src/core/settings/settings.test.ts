import { beforeEach, expect, test, vi } from 'vitest';
import { deviceFacts } from '../../native/deviceFacts';
import { keyValueStore } from '../../native/keyValueStore';
import { secureStore } from '../../native/secureStore';
import { getProviderUserAgent } from '../http/providerUserAgent';
import { translationService } from '../i18n/translationService';
import { AsyncStorage } from '../storage/asyncStorage';
import { createSettingsActions, INITIAL_SETTINGS, loadSettings } from './settingsActions';
import type { SettingValues } from './settingsCatalogue';

const GUIDES = 'vl.v4.settings.additional-epg-urls';
const OPEN_GUIDE = 'http://guide.example/a.xml';
const SECRET_GUIDE = 'http://tv.example/xmltv.php?username=alice&password=s3cret';
const BERLIN = { id: '52.5200,13.4050', label: 'Berlin', latitude: 52.52, longitude: 13.405 };

let values = INITIAL_SETTINGS;
const actions = createSettingsActions((change) => {
  values = change(values);
});

async function restart(): Promise<SettingValues> {
  values = await loadSettings();
  return values;
}

beforeEach(async () => {
  await AsyncStorage.clear();
  await secureStore.deleteItem(GUIDES);
  await restart();
});

test('an empty store gives the defaults', async () => {
  expect(values).toEqual({
    weather: { enabled: false, location: null },
    weatherPromptHandled: false,
    language: 'system',
    bufferSize: 32,
    playerType: 'native',
    vlplayerHardwareAcceleration: true,
    videoUpscaling: 'default',
    overlayAutoHideSeconds: 6,
    showPlaybackTechnicalInfo: true,
    providerUserAgent: 'RedizevOdeziz/1.0',
    globalAdditionalEpgUrls: [],
    androidAutoUpdateCheckEnabled: true,
  });
});

test.each<[key: string, text: string, expected: Partial<SettingValues>]>([
  ['buffer-size', '256', { bufferSize: 128 }],
  ['buffer-size', '4MB', { bufferSize: 8 }],
  ['buffer-size', 'abc', { bufferSize: 32 }],
  ['overlay-auto-hide', '7.9', { overlayAutoHideSeconds: 7 }],
  ['overlay-auto-hide', '0', { overlayAutoHideSeconds: 1 }],
  ['vlplayer-hw-accel', 'yes', { vlplayerHardwareAcceleration: false }],
  ['vlplayer-hw-accel', '', { vlplayerHardwareAcceleration: true }],
  ['android-auto-update', 'FALSE', { androidAutoUpdateCheckEnabled: true }],
  ['android-auto-update', 'false', { androidAutoUpdateCheckEnabled: false }],
  ['language', 'it', { language: 'system' }],
  ['player-type', 'other', { playerType: 'native' }],
  ['additional-epg-urls', '[', { globalAdditionalEpgUrls: [] }],
  ['weather', '{', { weather: { enabled: false, location: null } }],
  [
    'weather',
    '{"enabled":true,"location":{"id":"1","label":"Berlin","latitude":"52","longitude":13}}',
    { weather: { enabled: false, location: null } },
  ],
])('the stored text of %s "%s" is read leniently and stays', async (name, text, expected) => {
  vi.spyOn(console, 'warn').mockReturnValue();
  await AsyncStorage.setItem(`vl.v4.settings.${name}`, text);
  expect(await restart()).toMatchObject(expected);
  expect(await AsyncStorage.getItem(`vl.v4.settings.${name}`)).toBe(text);
});

test('a player that the device no longer offers gives way until it is back', async () => {
  await actions.setPlayerType('vlplayer');
  vi.spyOn(deviceFacts, 'viewConstants').mockReturnValueOnce({ mpvAvailable: false });
  expect((await restart()).playerType).toBe('native');
  vi.mocked(deviceFacts.viewConstants).mockRestore();
  expect((await restart()).playerType).toBe('vlplayer');
});

test('a change takes effect at once and is there after a restart', async () => {
  const saved = [
    actions.setOverlayAutoHideSeconds(7.5),
    actions.setLanguage('en'),
    actions.setProviderUserAgent(' Box\r\n 2 Ω '),
    actions.setWeather({
      enabled: true,
      location: { ...BERLIN, label: ` ${'B'.repeat(200)}`, countryCode: 'deu' },
    }),
    actions.markWeatherPromptHandled(),
  ];
  const changed = values;
  expect(changed).toMatchObject({
    overlayAutoHideSeconds: 8,
    providerUserAgent: 'Box 2 Ω',
    weatherPromptHandled: true,
  });
  expect(changed.weather).toEqual({
    enabled: true,
    location: { ...BERLIN, label: 'B'.repeat(160), countryCode: 'DE' },
  });
  expect(getProviderUserAgent()).toBe('Box 2 Ω');
  await Promise.all(saved);
  expect(await restart()).toEqual(changed);

  await actions.setProviderUserAgent('');
  expect(await AsyncStorage.getItem('vl.v4.settings.provider-user-agent')).toBeNull();
});

test('a write that fails is logged and changes nothing for this run', async () => {
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(keyValueStore, 'setItem').mockRejectedValueOnce(new Error('disk full'));
  await actions.setBufferSize(64);
  expect(values.bufferSize).toBe(64);
  expect(logged).toHaveBeenCalledWith('Failed to save buffer size', expect.any(Error));
  expect((await restart()).bufferSize).toBe(32);
});

test('guide sources with a login lie in the secure store alone, all others in the plain one', async () => {
  const stored = async () => [await AsyncStorage.getItem(GUIDES), await secureStore.getItem(GUIDES)];

  await actions.setGlobalAdditionalEpgUrls([
    OPEN_GUIDE,
    'ftp://guide.example',
    ' HTTP://guide.example/a.xml ',
  ]);
  expect(await stored()).toEqual([JSON.stringify([OPEN_GUIDE]), null]);

  const both = [OPEN_GUIDE, SECRET_GUIDE];
  await actions.setGlobalAdditionalEpgUrls(both);
  expect(await stored()).toEqual([null, JSON.stringify(both)]);
  expect((await restart()).globalAdditionalEpgUrls).toEqual(both);

  // A sync writes the plain store.
  await AsyncStorage.setItem(GUIDES, JSON.stringify([SECRET_GUIDE]));
  expect((await restart()).globalAdditionalEpgUrls).toEqual([SECRET_GUIDE]);
  await vi.waitFor(async () => expect(await stored()).toEqual([null, JSON.stringify([SECRET_GUIDE])]));

  await AsyncStorage.setItem(GUIDES, '[]');
  expect((await restart()).globalAdditionalEpgUrls).toEqual([]);
  await vi.waitFor(async () => expect(await stored()).toEqual([null, null]));
});

test('a reset forgets all settings but the answer to the weather offer', async () => {
  const defaults = values;
  await Promise.all([
    actions.setLanguage('en'),
    actions.setProviderUserAgent('Box'),
    actions.setGlobalAdditionalEpgUrls([SECRET_GUIDE]),
    actions.markWeatherPromptHandled(),
  ]);
  await actions.resetSettings();
  expect(values).toEqual({ ...defaults, weatherPromptHandled: true });
  expect(getProviderUserAgent()).toBe('RedizevOdeziz/1.0');
  expect(translationService.language).toBe('en');
  expect(await AsyncStorage.getAllKeys()).toEqual(['vl.v4.install.weather-prompt-handled']);
  expect(await secureStore.getItem(GUIDES)).toBeNull();
});
