import { expect, test, vi } from 'vitest';
import { DashPlayback } from './DashPlayback';

test('whoever zaps away while the library loads leaves no player behind', async () => {
  const listen = vi.spyOn(window, 'addEventListener');
  const tell = () => {};
  const events = { tracksChange: tell, subtitles: tell, renewal: tell, failure: tell };
  const tracks = { videoTracks: [], audioTracks: [], subtitleTracks: [] };
  const media = { id: '', form: 'dash', address: '/', isLive: true, duration: 0, ...tracks } as const;
  const playback = new DashPlayback(document.createElement('video'), media, events, 20);
  const started = playback.start(0);
  await playback.end();
  await started;
  expect(listen).not.toHaveBeenCalled();
});
