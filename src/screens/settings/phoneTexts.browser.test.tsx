/*
 * Renders the legal section and an empty-list scene on a phone-sized page, once per supported
 * locale, and fails with the texts that are taller than their boxes. The language is switched
 * before `t` is called, so the strings passed in are in the locale under test.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { page as browserPage } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';

// Has to run before the awaited imports below, which load modules that may read the device while
// they load; static imports would be hoisted above this call.
installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
const { translationService } = await import('../../core/i18n/translationService');
const { SUPPORTED_LOCALES } = await import('../../core/i18n/resources');
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { TvEmptyScene } = await import('../../tv/kit');
const { SettingsLegalPrivacySection } = await import('./SettingsLegalPrivacySection');

test.each(SUPPORTED_LOCALES)(
  'a phone says to the end what a page or an empty list is for (%s)',
  async (language) => {
    await browserPage.viewport(360, 800);
    await translationService.changeLanguage(language);
    const page = document.body.appendChild(document.createElement('div'));
    const root = createRoot(page);
    const { t } = translationService;
    flushSync(() =>
      root.render(
        <ThemeProvider>
          <SettingsLegalPrivacySection onOpenUrl={() => {}} onVersionPress={() => {}} />
          <TvEmptyScene
            icon="favorite"
            message={t('favorites.emptyHint')}
            title={t('favorites.emptyTitle')}
          />
        </ThemeProvider>,
      ),
    );
    const texts = [...page.querySelectorAll('[dir=auto]')];
    // Guards the check that follows: if the selector matched nothing, the list of cut texts would
    // be empty and the test would pass without measuring anything.
    expect(texts.length).toBeGreaterThan(10);
    // Ten pixels of overflow are tolerated: in a box 40 high, content of 50 passes and content of
    // 51 counts as cut.
    const cut = texts.filter(({ scrollHeight, clientHeight }) => scrollHeight > clientHeight + 10);
    expect(cut.map(({ textContent }) => textContent)).toEqual([]);
    root.unmount();
  },
);
