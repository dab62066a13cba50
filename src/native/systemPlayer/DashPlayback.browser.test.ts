import type shaka from 'shaka-player';
import { expect, test, vi } from 'vitest';
import { DashPlayback } from './DashPlayback';

const tell = () => {};
const events = { tracksChange: tell, subtitles: tell, renewal: tell, failure: tell };
const tracks = { videoTracks: [], audioTracks: [], subtitleTracks: [] };
const media = { id: '', form: 'dash', address: '/', isLive: true, duration: 0, ...tracks } as const;

test('whoever zaps away while the library loads leaves no player behind', async () => {
  const listen = vi.spyOn(window, 'addEventListener');
  const playback = new DashPlayback(document.createElement('video'), media, events, 20);
  const started = playback.start(0);
  await playback.end();
  await started;
  expect(listen).not.toHaveBeenCalled();
});

test('a stream goes on after an error that the library gets over by itself', async () => {
  const { default: library } = await import('shaka-player/dist/shaka-player.dash.js');
  const attach = vi.spyOn(library.Player.prototype, 'attach');
  vi.spyOn(library.Player.prototype, 'load').mockResolvedValue(undefined);
  const failure = vi.fn();
  const playback = new DashPlayback(document.createElement('video'), media, { ...events, failure }, 20);
  await playback.start(0);
  const player = attach.mock.contexts[0] as shaka.Player;
  const { RECOVERABLE, CRITICAL } = library.util.Error.Severity;
  const report = (severity: number) =>
    player.dispatchEvent({ type: 'error', detail: { severity } } as unknown as Event);
  report(RECOVERABLE);
  expect(failure).not.toHaveBeenCalled();
  report(CRITICAL);
  expect(failure).toHaveBeenCalledOnce();
  await playback.end();
});
