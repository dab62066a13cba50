/*
 * Mounts the trailer button on a simulated Apple TV, clicks it and checks which address reaches
 * the system's opener.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';

const opened: string[] = [];
// The device must be in place before the modules below are evaluated, which is why they are
// imported dynamically: static imports would run ahead of this call.
installShellDevice(androidTv({ platformOS: 'tvos', isAndroidTV: false, isAppleTV: true }), {
  addressOpener: { open: async (url) => void opened.push(url) },
});
await import('../../core/i18n/translationService');
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { TrailerButton } = await import('./TrailerButton');

test('an Apple TV, which has no browser, shows trailers in the app that is made for them', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  flushSync(() =>
    createRoot(page).render(
      <ThemeProvider>
        <TrailerButton trailerUrl="https://youtu.be/abcdefghijk" />
      </ThemeProvider>,
    ),
  );
  page.querySelector<HTMLElement>('[aria-label]')?.click();
  // Two changes show here: the short link became a watch address, and its https: scheme became
  // youtube:.
  await expect.poll(() => opened).toEqual(['youtube://www.youtube.com/watch?v=abcdefghijk']);
});
