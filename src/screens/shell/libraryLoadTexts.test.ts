/*
 * Checks that sizes inside a load's detail text are rewritten with the number format and units of
 * the current language.
 */
import { afterAll, expect, test } from 'vitest';
import { translationService } from '../../core/i18n/translationService';
import { IDLE_LIBRARY_LOAD_STATUS } from '../../providers/libraryLoadStatus';
import { getLibraryLoadDetail } from './libraryLoadTexts';

// The language is shared state of the service, so it is put back afterwards.
afterAll(() => translationService.changeLanguage('en'));

test.each([
  ['en', '12 MB / 1.5 GB'],
  ['fr', '12 Mo / 1,5 Go'],
])('sizes have the units of the language: %s', async (language, sizes) => {
  // Must come first: the detail reads the service's language when called.
  await translationService.changeLanguage(language);
  const detailParams = { section: 'TV', bytes: '12 MB', total: '1.5 GB' };
  const detailKey = 'libraryLoad.xtreamDownloadWithTotal' as const;
  const status = { ...IDLE_LIBRARY_LOAD_STATUS, detailKey, detailParams };
  expect(getLibraryLoadDetail(status, translationService.t)).toContain(sizes);
});
