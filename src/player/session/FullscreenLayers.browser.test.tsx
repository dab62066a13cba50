import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { EpgRecord } from '../../library/epgTypes';
import type { FullscreenLayersProps } from './FullscreenLayers';

installShellDevice(androidTv());
await import('../../core/i18n/translationService');
const { SettingsProvider } = await import('../../core/settings/SettingsProvider');
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { IPTVEpgLibraryContext, IPTVGuideContext, IPTVPlaybackContext } = await import(
  '../../state/contexts/iptvContexts'
);
const { AnimatedValue } = await import('../../ui/ui');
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

const page = document.body.appendChild(document.createElement('div'));
page.style.cssText = 'position: fixed; inset: 0; display: flex';
const root = createRoot(page);
const show = (layers: FullscreenLayersProps, epg: EpgRecord = {}) =>
  flushSync(() =>
    root.render(
      <ThemeProvider>
        <SettingsProvider>
          <IPTVPlaybackContext value={{ isResolving: false } as never}>
            <IPTVGuideContext value={{ loadEpgWindowForChannels: async () => ({}) } as never}>
              <IPTVEpgLibraryContext value={{ epg, isGuideLoading: false }}>
                <FullscreenLayers {...layers} />
              </IPTVEpgLibraryContext>
            </IPTVGuideContext>
          </IPTVPlaybackContext>
        </SettingsProvider>
      </ThemeProvider>,
    ),
  );

test('a channel that fails leaves the focus to whoever is choosing another one', async () => {
  const row = 'One, No EPG data';
  show(layersOf({ hasFailed: false, liveDrawerOpen: true }));
  await expect.poll(focused).toBe(row);
  show(layersOf({ hasFailed: true, liveDrawerOpen: true }));
  await new Promise(requestAnimationFrame);
  expect(focused()).toBe(row);
  show(layersOf({ hasFailed: true, liveDrawerOpen: false }));
  await expect.poll(focused).toBe('Try again');
});

test('the card says what is on where people zap to, not what still plays', () => {
  const on = (channelId: string, title: string) => {
    const now = Date.now();
    return { id: title, channelId, title, description: '', start: now - 60_000, end: now + 3_600_000 };
  };
  const layers = layersOf({ hasFailed: false, liveDrawerOpen: false });
  const live = {
    ...layers.live,
    channelSwitchVisible: true,
    channelSwitchOpacity: new AnimatedValue(1),
    switchChannel: { id: '2', name: 'Two' },
    switchChannelNumber: 2,
  } as FullscreenLayersProps['live'];
  const news = on('1', 'News');
  const texts = { ...layers.texts, currentProgram: news };
  const card = () => page.querySelector('[data-testid=channel-switch-card]')?.textContent;
  show({ ...layers, live, texts }, { 1: [news], 2: [on('2', 'A film')] });
  expect(card()).toBe('2TwoA film');
  show({ ...layers, live, texts }, { 1: [news] });
  expect(card()).toBe('2Two');
});
