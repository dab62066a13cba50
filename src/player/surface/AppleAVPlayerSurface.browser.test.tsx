import { type ComponentProps, createRef, useImperativeHandle, useLayoutEffect } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { StrataTSPlayerViewProps } from '../../native/strataTSPlayer';
import type { VideoPlayerHandle } from './VideoPlayerHandle';

/** An iPhone whose own player tells what it is asked. */
let log: string[];
let view: StrataTSPlayerViewProps;
function RecordingView(props: StrataTSPlayerViewProps) {
  useImperativeHandle(props.ref, () => ({ setNativeProps: ({ paused }) => log.push(`paused ${paused}`) }));
  useLayoutEffect(() => {
    view = props;
  });
  return null;
}
installShellDevice(androidTv({ platformOS: 'ios', isTV: false, isAndroidTV: false, raw: {} }), {
  playerKit: { teardownVLPlayerKit: async () => log.push('kit released') },
  strataTSPlayer: { stopAllNativePlayers: async () => log.push('players released') > 0 },
  strataTSPlayerView: RecordingView,
});
const { SettingsProvider } = await import('../../core/settings/SettingsProvider');
const { IPTVPlaybackContext } = await import('../../state/contexts/iptvContexts');
const { VideoPlayer } = await import('./VideoPlayer');

const player = createRef<VideoPlayerHandle>();
let root: ReturnType<typeof createRoot>;
function show(id: string, props: ComponentProps<typeof VideoPlayer> = {}): void {
  const currentStream = { id, url: `http://tv.example/${id}.ts` };
  flushSync(() =>
    root.render(
      <SettingsProvider>
        <IPTVPlaybackContext value={{ currentStream } as never}>
          <VideoPlayer
            {...props}
            ref={player}
            allowInternalPlayerOverride
            playerTypeOverride="native"
            onPlaybackError={(message) => log.push(message)}
            onProgress={({ currentTime, duration }) => log.push(`${currentTime}/${duration}`)}
            onSurfaceTouch={() => log.push('touched')}
            onTracksChange={({ audioTracks }) => log.push(`${audioTracks.length} tracks`)}
            onVideoLoad={({ width }) => log.push(`${width} wide`)}
          />
        </IPTVPlaybackContext>
      </SettingsProvider>,
    ),
  );
}
const told = () => log.splice(0).join(', ');

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  log = [];
  root = createRoot(document.createElement('div'));
  show('film');
  await expect.poll(() => player.current).not.toBeNull();
  told();
});
afterEach(() => {
  flushSync(() => root.unmount());
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('an iPhone shows with its own player what its kit has failed on', () => {
  show('film', { isLive: true, paused: true, seekPosition: 5000 });
  const streamUrl = 'http://tv.example/film.ts';
  expect(view).toMatchObject({ streamUrl, lowLatencyLive: true, paused: true, seekPosition: 5000 });
  view.onStrataVideoLoad?.({ width: 640, height: 360 });
  view.onStrataProgress?.({ currentTime: 100, duration: Number.NaN });
  view.onStrataTracksChanged?.({ audioTracks: [{ id: 1 }] });
  view.onStrataSurfaceTap?.({});
  view.onStrataVideoError?.({ error: 'AppleNativeUnsupported: DTS' });
  expect(told()).toBe('640 wide, 100/0, 1 tracks, touched, AppleNativeUnsupported: DTS');
});

test('what plays behind a stopped surface is released, once and not for the next stream', async () => {
  vi.useFakeTimers();
  const { stopAsync } = player.current as VideoPlayerHandle;
  const stops = flushSync(() => [stopAsync(false), stopAsync(false)]);
  await vi.advanceTimersByTimeAsync(119);
  expect(told()).toBe('paused true, paused true');
  expect(view.stopPlaybackToken).toBe(2);
  await vi.advanceTimersByTimeAsync(1);
  expect(await Promise.all(stops)).toEqual([true, true]);
  expect(told()).toBe('kit released, players released');

  const stop = player.current?.stopAsync(false);
  show('other');
  await vi.advanceTimersByTimeAsync(120);
  await stop;
  expect(told()).toBe('paused true, 0 tracks');
});
