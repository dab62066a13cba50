import { beforeEach, expect, test, vi } from 'vitest';
import { ScriptedSystemPlayer } from '../../../tests/stage/ScriptedSystemPlayer';
import type { VideoTrack } from '../../native/systemPlayer';
import { SystemPlayback, type SystemPlaybackInput } from './SystemPlayback';
import { buildAndroidSystemVideoBufferOptions, buildAndroidSystemVideoSource } from './systemVideoSource';

const SOUND = [{ language: 'en' }, { language: 'de' }, { language: 'fr' }];
const SUBTITLES = [{ label: 'English' }, { label: 'Deutsch' }];

let player: ScriptedSystemPlayer;
let playback: SystemPlayback;
let choice: Pick<SystemPlaybackInput, 'audioTrackId' | 'textTrackId'>;
let reports: unknown[];
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  player = new ScriptedSystemPlayer();
  playback = new SystemPlayback(player);
  choice = {};
  reports = [];
  playback.report(() => ({
    ...choice,
    onProgress: ({ currentTime, duration }) => void reports.push([currentTime, duration]),
    onVideoLoad: (metadata) => void reports.push(metadata),
    onPlaybackError: (message) => void reports.push(message),
    onTracksChange: ({ audioTracks, textTracks }) => {
      const selected = [audioTracks, textTracks].map((tracks) =>
        (tracks as { selected: boolean }[] | undefined)?.map((track) => Number(track.selected)).join(''),
      );
      reports.push(`audio ${selected[0]}, text ${selected[1]}`);
    },
  }));
});

function load(videoTracks: VideoTrack[] = []) {
  player.audioTracks = SOUND;
  player.subtitleTracks = SUBTITLES;
  player.report('sourceLoad', { videoTracks, audioTracks: SOUND, subtitleTracks: SUBTITLES });
}

test('a loaded source tells its tracks, then its picture', () => {
  const playable = { size: { width: 1280, height: 720 }, frameRate: 25, peakBitrate: 3e6 };
  load([{ supported: false, size: { width: 3840, height: 2160 } }, playable]);
  expect(reports).toEqual(['audio 100, text 00', { width: 1280, height: 720, fps: 25, bitrate: 3e6 }]);
  expect(player.audioTrack).toBeNull();
});

test.each<[VideoTrack, shown: string]>([
  [{ size: { width: 3840, height: 2160 }, mimeType: 'video/hevc' }, '3840x2160 (video/hevc)'],
  [{ size: { width: 0, height: 2160 } }, 'unknown resolution'],
  [{}, 'unknown resolution'],
])('a picture that cannot be decoded is an error and nothing else: %o', (track, shown) => {
  load([{ ...track, supported: false }]);
  expect(reports).toEqual([`NativeUnsupportedVideo: Android MediaCodec cannot decode ${shown}`]);
});

test('the chosen tracks play, and a place that the sound lacks never silences it', () => {
  choice = { audioTrackId: 1, textTrackId: 1 };
  load();
  expect([player.audioTrack, player.subtitleTrack]).toEqual([SOUND[1], SUBTITLES[1]]);
  choice = { audioTrackId: 5, textTrackId: null };
  load();
  expect([player.audioTrack, player.subtitleTrack]).toEqual([SOUND[1], null]);
  expect(reports).toEqual(['audio 010, text 01', {}, 'audio 000, text 00', {}]);
});

test('a list that changes alone is reported alone', () => {
  choice = { audioTrackId: 1 };
  player.report('audioTracksChange', SOUND);
  player.report('subtitleTracksChange', SUBTITLES);
  expect(reports).toEqual(['audio 010, text undefined', 'audio undefined, text 00']);
});

test('after the end the position stays there until somebody seeks or it plays anew', () => {
  const tick = () => player.report('timeUpdate', { currentTime: 1, bufferedPosition: 8 });
  tick();
  player.report('ended', undefined);
  expect(reports.splice(0)).toEqual([[1000, 8000]]);

  player.duration = 60;
  player.report('ended', undefined);
  tick();
  expect(reports.splice(0)).toEqual([[60_000, 60_000]]);
  playback.seek(1);
  tick();
  expect([player.currentTime, reports.splice(0)]).toEqual([1, [[1000, 60_000]]]);

  player.report('ended', undefined);
  player.report('status', { status: 'readyToPlay' });
  tick();
  expect(reports).toEqual([
    [60_000, 60_000],
    [1000, 60_000],
  ]);
});

test('an error keeps the words of the player', () => {
  player.report('status', { status: 'error', error: { message: 'Decoder init failed' } });
  player.report('status', { status: 'error' });
  expect(reports).toEqual(['Decoder init failed', 'Native playback error']);
});

test.each([
  ['http://tv.example/LIVE/1.M3U8?a=1', 'hls'],
  ['http://m3u8.example/film', 'hls'],
  ['http://tv.example/m3u8/1', 'hls'],
  ['http://tv.example/film.mpd#t=1', 'dash'],
  ['http://tv.example/film.ISM/Manifest', 'smooth'],
  ['http://tv.example/film.mp4', 'progressive'],
  ['http://tv.example/play.php?format=m3u8', 'auto'],
  ['http://tv.example/live/1.ts', 'auto'],
])('%s is opened as %s', (url, contentType) => {
  const headers = { 'User-Agent': 'TV' };
  expect(buildAndroidSystemVideoSource(url, 'TV')).toEqual({ url, contentType, headers });
});

test('the largest buffer setting buffers as little as the smallest', () => {
  const seconds = [8, 16, 32, 64, 128].map(
    (size) => buildAndroidSystemVideoBufferOptions(size).forwardSeconds,
  );
  expect(seconds).toEqual([2.5, 3.2, 6.4, 12.8, 2.5]);
});
