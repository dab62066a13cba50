import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { PlayerSceneProps } from '../../../tests/stage/player/PlayerScene';
import type { CastClient } from '../../native/castSender';
import type { AirPlayRoute } from './AirPlayRoutePickerButton';

/** A phone that can send streams both ways, and tells what it is asked. */
const log: string[] = [];
let receiver: CastClient | null = null;
installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }), {
  airPlayRoutePicker: {
    RoutePicker: ({ preparedSessionId, style }) => (
      <View accessibilityLabel={`AirPlay devices for ${preparedSessionId ?? 'the kit'}`} style={style} />
    ),
  },
  castSender: {
    useCastClient: () => receiver,
    CastButton: ({ style }) => <View accessibilityLabel="Cast receivers" style={style} />,
  },
});
await import('../../core/i18n/translationService');
const { SettingsProvider } = await import('../../core/settings/SettingsProvider');
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { View } = await import('../../ui/ui');
const { PlayerScene } = await import('../../../tests/stage/player/PlayerScene');

const frame = document.body.appendChild(document.createElement('div'));
frame.style.cssText = 'position: fixed; inset: 0; display: flex';
const root = createRoot(frame);
function show(airPlayRoute: AirPlayRoute, stream: Partial<PlayerSceneProps> = {}): void {
  flushSync(() =>
    root.render(
      <ThemeProvider>
        <SettingsProvider>
          <PlayerScene
            actionKeys={['overlay:text', 'overlay:airplay', 'overlay:pip', 'overlay:minimize']}
            airPlayRoute={airPlayRoute}
            canSeek
            streamUrl="http://tv.example/film.mp4"
            texts={{ playbackTitle: 'A film', metadataItems: [] }}
            {...stream}
          />
        </SettingsProvider>
      </ThemeProvider>,
    ),
  );
}

/** What a finger meets along the row of actions. */
function touched(): (string | null | undefined)[] {
  const box = (name: string) => document.querySelector(`[aria-label^="${name}"]`)?.getBoundingClientRect();
  const last = box('Minimize') as DOMRect;
  const first = box('Subtitles:') as DOMRect;
  const names = [];
  for (let x = first.x + 20; x < last.x + 2 * (last.width + 8); x += last.width + 8)
    names.push(
      document
        .elementFromPoint(x, last.y + 20)
        ?.closest('[aria-label]')
        ?.getAttribute('aria-label'),
    );
  return names;
}

test('AirPlay stands after the subtitles, Cast comes last, and both open what the system has', async () => {
  await page.viewport(500, 800);
  show({ usesKitPicker: false, preparedSessionId: null });
  const text = 'Subtitles: Subtitles off';
  const others = ['Picture in Picture', 'Minimize', 'Cast receivers'];
  await expect.poll(touched).toEqual([text, 'AirPlay', ...others]);
  show({ usesKitPicker: false, preparedSessionId: 's1' });
  expect(touched()).toEqual([text, 'AirPlay devices for s1', ...others]);
  show({ usesKitPicker: true, preparedSessionId: null });
  expect(touched()).toEqual([text, 'AirPlay devices for the kit', ...others]);

  receiver = {
    load: async ({ contentUrl, streamType }) => void log.push(`${streamType} ${contentUrl}`),
  };
  show({ usesKitPicker: true, preparedSessionId: null });
  // The app pauses what plays there.
  await expect.poll(() => document.querySelector('[aria-label=Play]')).not.toBeNull();
  const recording = {
    currentChannel: { name: 'A channel' } as never,
    streamUrl: 'http://tv.example/past.ts',
  };
  show({ usesKitPicker: true, preparedSessionId: null }, recording);
  await expect
    .poll(() => log)
    .toEqual(['buffered http://tv.example/film.mp4', 'live http://tv.example/past.ts']);
});
