import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';

installShellDevice(androidTv({ platformOS: 'ios', isTV: false, isAndroidTV: false, raw: {} }));
await import('../../core/i18n/translationService');
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { PlayerExternalPlaybackNotice } = await import('./PlayerExternalPlaybackNotice');

const page = document.createElement('div');
const root = createRoot(page);
const SMALL_WINDOW = 'PiP active';
const AIRPLAY = 'AirPlay active';

// Icons are written as their names.
test.each<[facts: string, full: string, compact: string]>([
  ['', '', ''],
  ['back', 'Resuming playback…', 'Resuming playback…'],
  ['airplay back', `airplay${AIRPLAY}Video is playing on the selected AirPlay device.`, AIRPLAY],
  [
    'pip airplay',
    `picture_in_picture_alt${SMALL_WINDOW}Video is playing in the Picture in Picture window.`,
    SMALL_WINDOW,
  ],
])('with "%s" people read in place of the picture: %s', (facts, ...texts) => {
  const shown = [false, true].map((compact) => {
    flushSync(() =>
      root.render(
        <ThemeProvider>
          <PlayerExternalPlaybackNotice
            airPlayActive={facts.includes('airplay')}
            compact={compact}
            pictureInPictureActive={facts.includes('pip')}
            restoringInline={facts.includes('back')}
          />
        </ThemeProvider>,
      ),
    );
    return page.textContent;
  });
  expect(shown).toEqual(texts);
});
