import { afterEach, expect, test } from 'vitest';
import { formatNumber } from './formatNumber';
import { resolveLanguageFromLocales } from './resolveLanguage';
import { resources, type SupportedLocale } from './resources';
import { translationService } from './translationService';

const { t } = translationService;

const textsOf = async (language: SupportedLocale) => (await resources[language]()).texts;

afterEach(async () => {
  await translationService.changeLanguage('en');
});

test.each([
  [
    [
      { languageCode: 'es', languageTag: 'es-ES' },
      { languageCode: 'el', languageTag: 'el-GR' },
    ],
    'el',
  ],
  [[{ languageTag: 'fr-CA' }], 'fr'],
  [[{ languageCode: 'DE' }], 'de'],
  [[{ languageTag: 'zh-Hant-TW' }, { languageTag: 'de-AT' }], 'de'],
  [[{ languageCode: 'pt', languageTag: 'pt-BR' }], 'en'],
  [[{}], 'en'],
  [[], 'en'],
])('a device that prefers %j shows %s', (locales, language) => {
  expect(resolveLanguageFromLocales(locales)).toBe(language);
});

test('a key that begins other keys has its own text', () => {
  expect([t('home'), t('home.heroPlay')]).toEqual(['Home', 'Play']);
});

test('one has a form of its own, in every language', async () => {
  for (const language of ['en', 'fr'] as const) {
    await translationService.changeLanguage(language);
    const texts = await textsOf(language);
    for (const count of [0, 1, 3, 1_000_000]) {
      const text = texts[count === 1 ? 'series.episodeCount_one' : 'series.episodeCount_other'];
      expect(t('series.episodeCount', { count })).toBe(
        text.replace('{{count}}', formatNumber(count, language)),
      );
    }
  }
});

test.each([
  ['en', '30,155 channels', '6.7 7.0'],
  ['de', '30.155 Sender', '6,7 7,0'],
  ['fr', '30\u202f155 chaînes', '6,7 7,0'],
  ['el', '30.155 κανάλια', '6,7 7,0'],
] as const)('numbers are written as in the language: %s', async (language, channels, ratings) => {
  await translationService.changeLanguage(language);
  expect(t('welcome.channelsSuffix', { count: 30_155 })).toBe(channels);
  expect([6.7, 7].map((rating) => formatNumber(rating, language, 1)).join(' ')).toBe(ratings);
});

test('what is rounded to 0 has no sign', () => {
  const summary = (degrees: number) =>
    t('weather.summary', { location: 'Berlin', temperature: Math.round(degrees), condition: 'Clear' });
  expect([-0.3, -3].map(summary)).toEqual([
    'Berlin: 0°C, Clear. MET Norway.',
    'Berlin: -3°C, Clear. MET Norway.',
  ]);
});

test('a single one is not told as several', () => {
  const told = ([1, 2] as const).map((count) => [
    t('settings.secondsValue', { count }),
    t('settings.overlayAutoHideSecondsSubtitle', { count }),
    t('settings.hiddenContentSubtitle', { count }).split('.')[0],
    t('welcome.channelsSuffix', { count }),
  ]);
  expect(told).toEqual([
    ['1 Second', 'Hide player info after 1 second', '1 hidden entry', '1 channel'],
    ['2 Seconds', 'Hide player info after 2 seconds', '2 hidden entries', '2 channels'],
  ]);
});

test('values are shown as they are', () => {
  const status = '<b> & {{status}} $t(home)';
  expect(t('networkError', { status })).toBe(`Network error: ${status}`);
});

test('a key without a text takes the given one, with its placeholders', async () => {
  const reason = 'providerSync.blocked.new-reason' as 'providerSync.blocked.unavailable';
  const defaultValue = (await textsOf('en'))['providerSync.blocked.unavailable'];
  expect(t(reason, { defaultValue, cloud: 'Drive' })).toBe(defaultValue.replace('{{cloud}}', 'Drive'));
});

test('a change of the language brings its texts, and of two at once the later one holds', async () => {
  await Promise.all([translationService.changeLanguage('el'), translationService.changeLanguage('de')]);
  expect([translationService.language, t('movies')]).toEqual(['de', (await textsOf('de')).movies]);
});
