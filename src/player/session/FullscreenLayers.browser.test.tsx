import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { FullscreenLayersProps } from './FullscreenLayers';

installShellDevice(androidTv());
await import('../../core/i18n/translationService');
const { SettingsProvider } = await import('../../core/settings/SettingsProvider');
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { IPTVEpgLibraryContext, IPTVGuideContext, IPTVPlaybackContext } = await import(
  '../../state/contexts/iptvContexts'
);
const { FullscreenLayers } = await import('./FullscreenLayers');

const nothing = () => {};
const focused = () => document.activeElement?.ariaLabel;

/** A channel on a television, without the actions over its picture. */
function layersOf(channel: { hasFailed: boolean; liveDrawerOpen: boolean }) {
  const { hasFailed, liveDrawerOpen } = channel;
  return {
    isReady: true,
    handleBack: nothing,
    state: { playbackErrorMessage: null },
    played: { streamUrl: 'http://a/1' },
    surface: { hasFailed, alternatives: [], handleRetryPlayback: nothing, selectAlternative: nothing },
    overlay: { showOverlay: false },
    live: {
      liveDrawerOpen,
      showChannelDrawer: liveDrawerOpen,
      drawerChannels: [{ id: '1', name: 'One', libraryKey: 'tv:live:1' }],
      currentDrawerChannelId: '1',
      closeLiveDrawer: nothing,
    },
    texts: { playbackTitle: 'One' },
  } as unknown as FullscreenLayersProps;
}

test('a channel that fails leaves the focus to whoever is choosing another one', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  page.style.cssText = 'position: fixed; inset: 0; display: flex';
  const root = createRoot(page);
  const show = (channel: Parameters<typeof layersOf>[0]) =>
    flushSync(() =>
      root.render(
        <ThemeProvider>
          <SettingsProvider>
            <IPTVPlaybackContext value={{ isResolving: false } as never}>
              <IPTVGuideContext value={{ loadEpgWindowForChannels: async () => ({}) } as never}>
                <IPTVEpgLibraryContext value={{ epg: {} } as never}>
                  <FullscreenLayers {...layersOf(channel)} />
                </IPTVEpgLibraryContext>
              </IPTVGuideContext>
            </IPTVPlaybackContext>
          </SettingsProvider>
        </ThemeProvider>,
      ),
    );
  const row = 'One, No EPG data';
  show({ hasFailed: false, liveDrawerOpen: true });
  await expect.poll(focused).toBe(row);
  show({ hasFailed: true, liveDrawerOpen: true });
  await new Promise(requestAnimationFrame);
  expect(focused()).toBe(row);
  show({ hasFailed: true, liveDrawerOpen: false });
  await expect.poll(focused).toBe('Try again');
});
