import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { RecentlyWatchedItem } from '../../library/collectionTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';

const atOnce = (run: () => void) => {
  run();
  return () => {};
};
installShellDevice(androidTv(), { clock: { now: () => 0, setTimer: atOnce } as never });
const { normalizeWatchedItem } = await import('../../library/collections/collectionFields');
const { recordWatchedItem } = await import('../../library/collections/recentlyWatched');
const { IPTVCollectionsContext, IPTVLibraryAccessContext, IPTVProfilesContext } = await import(
  '../../state/contexts/iptvContexts'
);
const { usePlayerPlaybackEntryController } = await import('./usePlayerPlaybackEntryController');

const MINUTE_MS = 60_000;

const film: PlaybackStream = {
  id: '1',
  name: 'Film',
  type: 'vod',
  url: 'http://provider/1.mp4',
  providerId: 'tv',
  resumePosition: 20 * MINUTE_MS,
  resumeDuration: 120 * MINUTE_MS,
};

function Player() {
  usePlayerPlaybackEntryController({
    currentStream: film,
    currentChannel: null,
    isFocused: true,
    returnTab: 'movies',
    routeTitle: undefined,
    onEntryStart: () => {},
    onEntryReady: () => {},
  });
  return null;
}

test('a film keeps the place that people have reached while the library still looks it up', async () => {
  let watched: RecentlyWatchedItem[] = [];
  const addRecentlyWatched = async (entry: never) => {
    watched = recordWatchedItem(watched, normalizeWatchedItem(entry, 'tv'));
  };
  let find = (_film: object) => {};
  const lookup = new Promise<object>((resolve) => {
    find = resolve;
  });
  flushSync(() =>
    createRoot(document.createElement('div')).render(
      <IPTVProfilesContext value={{ currentProfile: { id: 'tv' } } as never}>
        <IPTVLibraryAccessContext value={{ getMovieById: () => lookup } as never}>
          <IPTVCollectionsContext value={{ addRecentlyWatched } as never}>
            <Player />
          </IPTVCollectionsContext>
        </IPTVLibraryAccessContext>
      </IPTVProfilesContext>,
    ),
  );
  await expect.poll(() => watched[0]?.position).toBe(20 * MINUTE_MS);
  watched = watched.map((entry) => ({ ...entry, position: 90 * MINUTE_MS }));
  find({ cover: 'http://provider/1.jpg' });
  await expect.poll(() => watched[0]?.icon).toBe('http://provider/1.jpg');
  expect(watched[0]?.position).toBe(90 * MINUTE_MS);
});
