/*
 * Tests that a tile changes to the next programme when the clock passes its start, though nothing
 * around it is rendered again. The tile writes what the hook returns into an outer variable, which
 * the test compares before and after moving the fake time.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../tests/androidTv';
import { installShellDevice } from '../../tests/stage/installShellDevice';
import type { CollectionItem } from '../library/collectionTypes';

// Has to run before the two imports below. They are dynamic because static ones would be loaded
// first.
installShellDevice(androidTv());
const { IPTVEpgLibraryContext, IPTVLibraryAccessContext } = await import('../state/contexts/iptvContexts');
const { LivePrograms, useLiveProgram } = await import('./LivePrograms');

const HOUR = 3_600_000;
const NOON = new Date(2026, 5, 2, 12).getTime();
/**
 * Weather runs from 11 to 12 and News from 12 to 13, so they meet exactly at noon.
 */
const programs = ['Weather', 'News'].map((title, hour) => ({
  id: title,
  channelId: 'one',
  title,
  description: '',
  start: NOON + (hour - 1) * HOUR,
  end: NOON + hour * HOUR,
}));

let title: string | null | undefined;
function Tile() {
  title = useLiveProgram('tile')?.currentTitle;
  return null;
}

const root = createRoot(document.createElement('div'));
afterEach(() => {
  root.unmount();
  vi.useRealTimers();
});

test('a tile tells the next programme as soon as that begins', () => {
  vi.useFakeTimers({ now: NOON - 20_000 });
  const item = { type: 'live', id: 'one', providerItemId: 'one' } as CollectionItem;
  // No channel record is ever found, so the tile's own item has to lead to the guide.
  const access = { getChannelById: async () => null, catalogRevision: 0 };
  flushSync(() =>
    root.render(
      <IPTVLibraryAccessContext value={access as never}>
        <IPTVEpgLibraryContext value={{ epg: { one: programs }, isGuideLoading: false }}>
          <LivePrograms tiles={[{ key: 'tile', item }]}>
            <Tile />
          </LivePrograms>
        </IPTVEpgLibraryContext>
      </IPTVLibraryAccessContext>,
    ),
  );
  expect(title).toBe('Weather');
  // From 20 seconds before noon to 1 second after it. `flushSync` has the new title rendered
  // before the next line reads it.
  flushSync(() => vi.advanceTimersByTime(21_000));
  expect(title).toBe('News');
});
