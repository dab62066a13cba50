import { expect, test, vi } from 'vitest';

const release = vi.hoisted(() => ({ website: 'https://tv.example' as string | null }));
vi.mock('../../../release.mjs', () => ({ RELEASE: release }));

test('the guide speaks the language of the app, and knows the device', async () => {
  const { getPlatformHelpUrl, LEGAL_URLS } = await import('./website');
  expect(LEGAL_URLS.openSource).toBe('https://tv.example/redizevodeziz/app/licenses');
  expect(getPlatformHelpUrl('android', true, 'de-AT')).toBe(
    'https://tv.example/de/anleitungen/#vlp-android-tv',
  );
  expect(getPlatformHelpUrl('android', false, 'EL_gr')).toBe('https://tv.example/el/odigoi/#vlp-android');
  expect(getPlatformHelpUrl('android', false, 'pt')).toBe('https://tv.example/en/guides/#vlp-android');
  expect(getPlatformHelpUrl('ios', true)).toBe('https://tv.example/en/guides/#vlp-tvos');
});

test('a build without a website has no addresses', async () => {
  vi.resetModules();
  release.website = null;
  const { getPlatformHelpUrl, LEGAL_URLS, PLAYER_DIAGNOSTICS_UPLOAD_URL } = await import('./website');
  const addresses = [
    ...Object.values(LEGAL_URLS),
    PLAYER_DIAGNOSTICS_UPLOAD_URL,
    getPlatformHelpUrl('android', true),
  ];
  expect(new Set(addresses)).toEqual(new Set([null]));
});
