import { afterEach, expect, test } from 'vitest';
import { translationService } from '../../core/i18n/translationService';
import { ProviderLoadError } from '../../providers/ProviderLoadError';
import { loadErrorText } from './loadErrorText';

afterEach(() => translationService.changeLanguage('en'));

test('a failure is told in the language that people read now, not in that of the load', async () => {
  const profile = { id: 'tv', name: 'Home', type: 'xtream' } as const;
  const failures = [new ProviderLoadError('authFailed'), new ProviderLoadError('m3uFormatError')];
  await translationService.changeLanguage('de');
  const texts = failures.map((failure) => loadErrorText(profile, failure));
  expect(texts).toEqual([translationService.t('authFailed'), 'Fehler im M3U-Format']);
  expect(texts).not.toContain(failures[0]!.message);
  const full = Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
  expect(loadErrorText(profile, new ProviderLoadError('loadStreamsError', full))).toMatch(/kein Platz/);
  expect(loadErrorText(profile, new Error('database is locked'))).toBe(translationService.t('unknownError'));
});

test('a portal that refuses the device gives its own reason, if it has one', () => {
  const profile = { id: 'tv', name: 'Home', type: 'stalker' } as const;
  // As it comes from the thread of the load.
  const refusal = Object.assign(new Error('provider authentication failed'), { code: 'auth' });
  expect(loadErrorText(profile, refusal)).toBe('The portal rejected authentication.');
  const reasoned = Object.assign(refusal, { cause: 'Please update.' });
  expect(loadErrorText(profile, reasoned)).toBe('The portal rejected authentication. Please update.');
});
