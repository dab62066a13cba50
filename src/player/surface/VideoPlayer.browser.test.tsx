import { type ComponentProps, createRef } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { memoryKeyValueStore } from '../../../tests/memoryKeyValueStore';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { ScriptedSystemPlayer } from '../../../tests/stage/ScriptedSystemPlayer';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { SystemPlayer, VideoSource } from '../../native/systemPlayer';
import type { IPTVPlaybackValue } from '../../state/contexts/contextValues';
import type { SystemVideoView, VLPlayerKitView } from '../../ui/ui';
import type { PlaybackTrackGroups } from '../tracks/PlaybackTrackGroups';
import type { VideoPlayerHandle } from './VideoPlayerHandle';
import type { VideoPlayerProps } from './VideoPlayerProps';

installShellDevice(androidTv(), {
  keyValueStore: memoryKeyValueStore({ 'vl.v4.settings.provider-user-agent': 'TV' }),
  playerKit: { selectVLPlayerKitChapter: async (index) => index === 2 },
});

/** The device's players as the surfaces see them; nothing while they are not drawn. */
let systemPlayer: ScriptedSystemPlayer;
let systemView: ComponentProps<typeof SystemVideoView> | null = null;
let kit: ComponentProps<typeof VLPlayerKitView> | null = null;
const kitOrders: object[] = [];
vi.mock('../../ui/ui', async (importOriginal) => {
  const { useImperativeHandle, useLayoutEffect, useMemo } = await import('react');
  return {
    ...(await importOriginal<object>()),
    useSystemPlayer: (source: VideoSource, setUp: (player: SystemPlayer) => void) =>
      useMemo(() => {
        systemPlayer = new ScriptedSystemPlayer(source);
        setUp(systemPlayer);
        return systemPlayer;
      }, [source, setUp]),
    SystemVideoView(props: ComponentProps<typeof SystemVideoView>) {
      useImperativeHandle(props.ref, () => ({ startPictureInPicture: async () => {} }));
      useLayoutEffect(() => {
        systemView = props;
        return () => {
          systemView = null;
        };
      });
    },
    VLPlayerKitView(props: ComponentProps<typeof VLPlayerKitView>) {
      useImperativeHandle(props.ref, () => ({ setNativeProps: (order) => void kitOrders.push(order) }));
      useLayoutEffect(() => {
        kit = props;
        return () => {
          kit = null;
        };
      });
    },
  };
});
const { SettingsProvider } = await import('../../core/settings/SettingsProvider');
const { IPTVPlaybackContext } = await import('../../state/contexts/iptvContexts');
const { VideoPlayer } = await import('./VideoPlayer');

const film: PlaybackStream = { id: 'film', url: 'http://tv.example/film.mp4', name: 'Film', type: 'movie' };
const player = createRef<VideoPlayerHandle>();
let root: ReturnType<typeof createRoot>;
let reports: string[];

function show(currentStream: PlaybackStream | null, props: VideoPlayerProps = {}): void {
  flushSync(() =>
    root.render(
      <SettingsProvider>
        <IPTVPlaybackContext value={{ currentStream } as IPTVPlaybackValue}>
          <VideoPlayer
            ref={player}
            onFirstFrame={() => reports.push('first frame')}
            onVideoLoad={({ width }) => reports.push(`${width} wide`)}
            onProgress={({ currentTime, duration }) => reports.push(`${currentTime}/${duration}`)}
            onPlaybackError={(message) => reports.push(message)}
            onTracksChange={(groups) => reports.push(describeTracks(groups))}
            onChaptersChange={(chapters) => reports.push(`chapters ${JSON.stringify(chapters)}`)}
            onTimingOffsetsChange={(offsets) => reports.push(`offsets ${JSON.stringify(offsets)}`)}
            onTimingOffsetsSupportChange={(isSupported) => reports.push(`offsets ${isSupported}`)}
            onPlaybackRateChange={(rate) => reports.push(`rate ${rate}`)}
            {...props}
          />
        </IPTVPlaybackContext>
      </SettingsProvider>,
    ),
  );
}
const describeTracks = ({ audioTracks, textTracks }: PlaybackTrackGroups) =>
  [...audioTracks, ...textTracks].map(({ id, selected }) => id + (selected ? '*' : '')).join(' ') ||
  'no tracks';

beforeEach(async () => {
  reports = [];
  root = createRoot(document.body.appendChild(document.createElement('div')));
  show(null);
  await expect.poll(() => player.current).not.toBeNull();
  reports = [];
});
afterEach(() => flushSync(() => root.unmount()));

test('the system player plays the current stream and tells the session what it sees', () => {
  show(film, { seekPosition: 5000, playbackRate: 9 });
  expect(systemPlayer).toMatchObject({
    source: { url: film.url, contentType: 'progressive', headers: { 'User-Agent': 'TV' } },
    isPlaying: true,
    playsInBackground: false,
    currentTime: 5,
    rate: 4,
    buffer: { forwardSeconds: 6.4 },
  });
  const audioTracks = [{ language: 'en' }, { language: 'de' }];
  const subtitleTracks = [{ language: 'fr' }];
  systemPlayer.audioTracks = audioTracks;
  systemPlayer.subtitleTracks = subtitleTracks;
  flushSync(() =>
    systemPlayer.report('sourceLoad', {
      videoTracks: [{ size: { width: 640, height: 360 } }],
      audioTracks,
      subtitleTracks,
    }),
  );
  systemView?.onFirstFrame?.();
  systemPlayer.report('timeUpdate', { currentTime: 6, bufferedPosition: 9 });
  const tracks = 'native:audio:en:0* native:audio:de:1 native:text:fr:0';
  expect(reports).toEqual(['no tracks', tracks, '640 wide', 'first frame', '6000/0']);

  show(film, {
    selectedAudioTrackStableKey: 'native:audio:de:1',
    selectedTextTrackStableKey: 'native:text:fr:0',
  });
  expect([systemPlayer.audioTrack, systemPlayer.subtitleTrack]).toEqual([audioTracks[1], subtitleTracks[0]]);
  show(film, { paused: true, selectedTextTrackStableKey: null });
  expect([systemPlayer.isPlaying, systemPlayer.subtitleTrack]).toEqual([false, null]);
});

test('another stream is loaded anew, even from the same address', () => {
  show(film);
  const firstPlayer = systemPlayer;
  show({ ...film, name: 'Film, better known' });
  expect(systemPlayer).toBe(firstPlayer);
  show({ ...film, id: 'other' });
  expect(systemPlayer).not.toBe(firstPlayer);
});

test('what was stopped stays dark until something else is played', async () => {
  show(film);
  const stoppedPlayer = systemPlayer;
  flushSync(() => expect(player.current?.stop()).toBe(true));
  expect([stoppedPlayer.isPlaying, stoppedPlayer.source, systemView]).toEqual([false, null, null]);
  show({ ...film }, { paused: true });
  expect(systemView).toBeNull();
  show({ ...film, id: 'other' });
  expect([systemPlayer.source?.url, systemView]).toEqual([film.url, expect.anything()]);
  show({ ...film, id: 'other' }, { active: false });
  expect(systemView).toBeNull();
  expect(await player.current?.stopAsync()).toBe(true);
});

test('the player kit gets what it can use, and nothing that would hurt a live stream', () => {
  const live: VideoPlayerProps = {
    playerTypeOverride: 'vlplayer',
    isLive: true,
    playbackRate: 2,
    audioDelayMs: 9000,
  };
  show(film, live);
  expect(kit).toMatchObject({
    streamUrl: film.url,
    userAgent: 'TV',
    playbackRate: 1,
    audioDelayMs: 5000,
    subtitleDelayMs: 0,
    lowLatencyLive: true,
    selectedTextTrackId: null,
    bufferSizeMb: 32,
    stopPlaybackToken: 0,
  });
  flushSync(() => void player.current?.stopAsync(false));
  expect([kit?.stopPlaybackToken, kitOrders]).toEqual([1, [{ paused: true }]]);
});

test('the player kit tells tracks, chapters and what was set in its own controls', async () => {
  show(film, { playerTypeOverride: 'vlplayer' });
  const tracks = {
    audioTracks: [{ id: 7, language: 'en' }],
    selectedAudioTrackId: 7,
    audioDelayMs: 6000,
    playbackRate: 8,
  };
  flushSync(() => kit?.onVLPlayerKitTracksChanged?.(tracks));
  expect(kit?.selectedAudioTrackId).toBe(7);
  kit?.onVLPlayerKitTracksChanged?.(tracks);
  kit?.onVLPlayerKitTracksChanged?.({ ...tracks, selectionSource: 'native-fullscreen' });
  kit?.onVLPlayerKitTracksChanged?.({
    ...tracks,
    selectionSource: 'native-fullscreen',
    subtitleDelayMs: 100,
  });
  kit?.onVLPlayerKitStateChanged?.({ chapterCount: 5, currentChapter: 1 });
  kit?.onVLPlayerKitStateChanged?.({
    chapterCount: 5,
    supportsChapterSelection: true,
    supportsTimingOffsets: true,
  });
  kit?.onVLPlayerKitProgress?.({ currentTime: 100, duration: Number.NaN });
  expect(reports).toEqual([
    'no tracks',
    'vlplayer:audio:en:7*',
    'rate 4',
    'vlplayer:audio:en:7*',
    'rate 4',
    'offsets {"audioDelayMs":5000,"subtitleDelayMs":100}',
    'offsets false',
    'chapters {"chapterCount":0,"currentChapter":1}',
    'offsets true',
    'chapters {"chapterCount":5,"currentChapter":-1}',
    '100/0',
  ]);
  expect(await player.current?.selectChapter(2)).toBe(true);
  show(film, { playerTypeOverride: 'vlplayer', isLive: true });
  expect(await player.current?.selectChapter(2)).toBe(false);
});

test.each(['native', 'vlplayer'] as const)(
  'the %s player knows the length of a recording, and tells which place its server does not send',
  (playerTypeOverride) => {
    const missing: unknown[] = [];
    show(film, {
      playerTypeOverride,
      knownDuration: 900_000,
      onPlaceMissing: (places) => missing.push(places),
    });
    const isKit = playerTypeOverride === 'vlplayer';
    expect(isKit ? kit?.knownDuration : systemPlayer.source?.duration).toBe(isKit ? 900_000 : 900);
    if (isKit) kit?.onVLPlayerKitPlaceMissing?.({ wanted: 600_000, present: 70_000 });
    else systemPlayer.report('placeMissing', { wanted: 600, present: 70 });
    expect(missing).toEqual([{ wanted: 600_000, present: 70_000 }]);
  },
);

test('picture-in-picture begins with the player that plays, or says why not', async () => {
  const reason = async () => (await player.current?.startDirectPictureInPicturePreview())?.reason;
  expect(await player.current?.enterPictureInPictureAsync()).toBe(false);
  show(film);
  expect(await player.current?.enterPictureInPictureAsync()).toBe(true);
  expect(player.current?.presentExternalPlaybackPicker()).toBe(false);
  expect(await reason()).toBe('vlplayerkit-pip-vlplayer-required');
  show(null, { playerTypeOverride: 'vlplayer' });
  expect(await reason()).toBe('vlplayerkit-source-unavailable');
  show(film, { playerTypeOverride: 'vlplayer' });
  expect(await reason()).toBe('vlplayerkit-pip-platform-unsupported');
});
