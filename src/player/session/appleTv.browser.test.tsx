import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { ManagedPlayerSession } from './ManagedPlayerSession';

const log: string[] = [];
installShellDevice(androidTv({ platformOS: 'tvos', isAndroidTV: false, isAppleTV: true }), {
  remotePans: { enable: () => log.push('pans'), disable: () => log.push('no pans') },
});
await import('../../core/i18n/translationService');
const { PlayerScene } = await import('../../../tests/stage/player/PlayerScene');
const { SettingsProvider } = await import('../../core/settings/SettingsProvider');
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { pressRemoteKey } = await import('../../ui/ui');
const { PlayerMiniControls } = await import('../overlays/PlayerMiniControls');
const { ManagedPlayerSessionContext } = await import('./ManagedPlayerSession');
const { usePlayerKeys } = await import('./usePlayerKeys');

const page = document.body.appendChild(document.createElement('div'));
page.style.cssText = 'position: fixed; width: 480px; height: 270px; display: flex';
const root = createRoot(page);
const show = (content: React.ReactNode) => flushSync(() => root.render(content));
const told = () => log.splice(0).join(', ');
afterEach(() => show(null));

function Keys({ facts }: { facts: string }) {
  usePlayerKeys({
    managed: { registerBackHandler: () => () => {} },
    isFullscreen: facts.includes('full'),
    played: { isLivePlayback: facts.includes('live'), channels: [] },
    state: { playbackSurfaceActive: facts.includes('on') },
    overlay: {},
    seeking: {},
    live: {},
  } as unknown as Parameters<typeof usePlayerKeys>[0]);
  return null;
}

test('strokes over the remote are felt only while a channel plays on the whole screen', () => {
  const after = ['full live on', 'full live on', 'live on', 'full live', 'full on', 'full live on'].map(
    (facts) => {
      show(<Keys facts={facts} />);
      return told();
    },
  );
  show(null);
  expect([...after, told()]).toEqual(['pans', '', 'no pans', '', '', 'pans', 'no pans']);
});

test('the play key brings the small player back to the whole screen, once', () => {
  show(
    <ThemeProvider>
      <ManagedPlayerSessionContext
        value={{ setMiniPlayerControlsFocused: () => {} } as unknown as ManagedPlayerSession}
      >
        <PlayerMiniControls
          externalPlayback
          onClose={() => log.push('close')}
          onRestore={() => log.push('restore')}
          onTogglePause={() => log.push('pause')}
          paused={false}
          title="One"
        />
      </ManagedPlayerSessionContext>
    </ThemeProvider>,
  );
  expect(page.textContent).toMatch(/^OnePlay\/Pause: return to fullscreenExternal playback active/);
  for (const _ of [1, 2]) pressRemoteKey('MediaPlayPause');
  expect(told()).toBe('restore');
});

test('what is chosen with a thumb on glass is larger than what keys lead to', async () => {
  const heightOf = (name: string) => page.querySelector<HTMLElement>(`[aria-label^="${name}"]`)?.offsetHeight;
  const player = (panel?: 'rate') => (
    <ThemeProvider>
      <SettingsProvider>
        <PlayerScene
          actionKeys={['overlay:pause', 'overlay:rate']}
          canSeek
          key={panel}
          panel={panel}
          texts={{ metadataItems: [] }}
        />
      </SettingsProvider>
    </ThemeProvider>
  );
  show(player());
  await expect.poll(() => heightOf('Playback speed')).toBe(54);
  show(player('rate'));
  await expect.poll(() => heightOf('1.25×')).toBe(70);
});
