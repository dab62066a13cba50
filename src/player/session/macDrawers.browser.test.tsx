import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { liveLibrary } from '../../../tests/stage/player/liveLibrary';
import type { PanGestureViewProps } from '../../native/panGestureView';
import type { DrawerChannel } from '../live/liveDrawerRules';

/** The app for phones on a Mac, whose trackpad the tests have in hand. */
let trackpad: PanGestureViewProps;
installShellDevice(
  androidTv({ platformOS: 'ios', isTV: false, isAndroidTV: false, isIOSAppOnMac: true, raw: {} }),
  {
    panGestureView(props: PanGestureViewProps) {
      trackpad = props;
      return <div style={{ position: 'absolute', inset: 0 }}>{props.children}</div>;
    },
  },
);
await import('../../core/i18n/translationService');
const { SettingsProvider } = await import('../../core/settings/SettingsProvider');
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const {
  IPTVEpgLibraryContext,
  IPTVGuideContext,
  IPTVLibraryAccessContext,
  IPTVParentalContext,
  IPTVProfilesContext,
} = await import('../../state/contexts/iptvContexts');
const parental = { isAdultUnlocked: false, lockedChannels: [] };
let asked: string[];
const guide = {
  async loadEpgWindowForChannels(rows: readonly DrawerChannel[]) {
    asked.push(...rows.map(({ name }) => name));
    return {};
  },
};
const { PlayerPlaybackTouchLayer } = await import('../overlays/PlayerPlaybackTouchLayer');
const { LiveLayers } = await import('./LiveLayers');
const { useLiveTelevision } = await import('./useLiveTelevision');
const { useOverlayActions } = await import('./useOverlayActions');

const { channels, access } = liveLibrary({ News: 90, Sport: 3 });
let played: string[];
let actions: ReturnType<typeof useOverlayActions>;
let setElsewhere: (isElsewhere: boolean) => void;
function Player() {
  const [isElsewhere, set] = useState(false);
  setElsewhere = set;
  const currentChannel = channels.News?.[49];
  const playing = {
    channels: channels.News,
    channelIndexMap: new Map(),
    currentChannel,
    playingId: currentChannel?.id,
    isLivePlayback: true,
    getGroupTitle: () => 'News',
    rememberLiveChannel: () => {},
  };
  const live = useLiveTelevision({
    state: { playbackSurfaceActive: true, playbackErrorMessage: null },
    played: playing,
    overlay: { showOverlay: false },
    isFullscreen: true,
    isTaken: false,
    isElsewhere,
    playStream: ({ id }: DrawerChannel) => played.push(id) > 0,
  } as unknown as Parameters<typeof useLiveTelevision>[0]);
  actions = useOverlayActions({
    played: playing,
    engine: { effectiveCapabilities: {} },
    tracks: {},
    live,
    overlay: {
      focusedOverlayActionKey: 'overlay:minimize',
      runOverlayPressAction: (run: () => void) => run(),
    },
    elsewhere: { isElsewhere },
  } as unknown as Parameters<typeof useOverlayActions>[0]);
  return (
    <>
      <PlayerPlaybackTouchLayer gesture={live.drawerGesture} style={{}} />
      <LiveLayers layout={{} as never} live={live} />
    </>
  );
}

const frame = document.body.appendChild(document.createElement('div'));
frame.style.cssText = 'position: fixed; inset: 0; display: flex';
let root = createRoot(frame);
const heading = () => frame.textContent?.match(/^(Categories|News|Sport)/)?.[0];
const seen = (name: string) => page.getByRole('button', { name, exact: true });
function stroke(x: number, y: number, { succeeds = true, during = () => {} } = {}): void {
  flushSync(() => trackpad.onBegin());
  flushSync(during);
  flushSync(() => trackpad.onEnd({ x, y }, succeeds));
}
beforeEach(async () => {
  root.unmount();
  root = createRoot(frame);
  played = [];
  asked = [];
  flushSync(() =>
    root.render(
      <ThemeProvider>
        <SettingsProvider>
          <IPTVParentalContext value={parental as never}>
            <IPTVProfilesContext value={{ libraryScope: null } as never}>
              <IPTVLibraryAccessContext value={access}>
                <IPTVGuideContext value={guide as never}>
                  <IPTVEpgLibraryContext value={{ epg: {} } as never}>
                    <Player />
                  </IPTVEpgLibraryContext>
                </IPTVGuideContext>
              </IPTVLibraryAccessContext>
            </IPTVProfilesContext>
          </IPTVParentalContext>
        </SettingsProvider>
      </ThemeProvider>,
    ),
  );
  // The categories have to be read first.
  await expect
    .poll(() => {
      stroke(80, 0);
      return heading();
    })
    .toBe('Categories');
  await seen('Close').click();
});

test.each<[way: string, x: number, y: number, how: Parameters<typeof stroke>[2], opened?: string]>([
  ['to the left', -80, 20, {}, 'News'],
  ['to the right', 80, 20, {}, 'Categories'],
  ['too short', -60, 0, {}],
  ['too steep', 80, 60, {}],
  ['taken away by the system', -80, 20, { succeeds: false }],
  ['while the picture goes elsewhere', -80, 20, { during: () => setElsewhere(true) }],
  [
    'while the picture goes elsewhere and comes back',
    -80,
    20,
    {
      during() {
        flushSync(() => setElsewhere(true));
        setElsewhere(false);
      },
    },
  ],
])('a stroke %s', (_, x, y, how, opened) => {
  stroke(x, y, how);
  expect(heading()).toBe(opened);
});

test('without a trackpad actions of the overlay open them, while the picture is here', () => {
  expect(actions.actionKeys).toEqual(['overlay:categories', 'overlay:guide', 'overlay:minimize']);
  flushSync(() => actions.pressAction('overlay:categories'));
  expect(heading()).toBe('Categories');
  flushSync(() => actions.pressAction('overlay:guide'));
  expect(heading()).toBe('News');
  flushSync(() => setElsewhere(true));
  expect(actions.actionKeys).toEqual(['overlay:minimize']);
});

test('one drawer holds both: from the playing channel to the categories, and to a channel of another one', async () => {
  stroke(-80, 0);
  const place = seen('News 50, No EPG data').element().getBoundingClientRect();
  expect(place.top).toBeGreaterThan(0);
  expect(place.bottom).toBeLessThan(innerHeight);
  await expect.poll(() => asked).toContain('News 50');
  await seen('Back').click();
  expect(heading()).toBe('Categories');
  await seen('Sport').click();
  await seen('Sport 2, No EPG data').click();
  expect(played).toEqual(['Sport 2']);
  expect(seen('Close').query()).toBeNull();
});
