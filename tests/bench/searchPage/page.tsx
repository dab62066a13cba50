/*
 * Runs the app's search against a host without its screen and offers timed steps to the bench as
 * window.measurements. Stage draws nothing, but puts the current library access, search results
 * and text setter into a shared variable after each render; the measurements call these and read
 * the results back from there. The page is used twice: first to store the library, then, loaded
 * again, to search in it.
 */
import { useEffect, useState } from 'react';
import { clock } from '../../../src/native/clock';
import { connectToHost } from '../../../src/native/host/connectToHost';
import { installNativeModules } from '../../../src/native/nativeModules';
import { registerRoot } from '../../../src/ui/registerRoot';

const connection = await connectToHost(new WebSocket(`ws://${location.host}/`));
if (!connection) throw new Error('The host does not answer');
installNativeModules(connection.modules);
/**
 * Imported only now that the native modules are in place; static imports would be evaluated before
 * them.
 */
const { SettingsProvider } = await import('../../../src/core/settings/SettingsProvider');
const { AsyncStorage } = await import('../../../src/core/storage/asyncStorage');
const { beginProviderLibraryImport } = await import('../../../src/library/catalogue/providerLibrary');
const { getEpgDatabase } = await import('../../../src/library/guide/epgDatabase');
const { useSearchResults } = await import('../../../src/screens/search/useSearchResults');
const state = await import('../../../src/state');

const BATCH = 500;
const KINDS = ['live', 'movie', 'series'] as const;

/**
 * One shape serves all three kinds, so it carries both url and streamUrl. With 100,000 titles,
 * each of the 40 categories gets 2,500.
 */
function title(index: number) {
  const name = `${['Cold Harbour', 'A Quiet Evening', 'The Lighthouse', 'Paper Moon'][index % 4]} ${index + 1}`;
  const place = { id: String(index), providerOrder: index, name, categoryId: String(index % 40) };
  return { ...place, tvgId: `${index}.tv`, url: 'http://127.0.0.1:9/1', streamUrl: 'http://127.0.0.1:9/1' };
}

interface Shown {
  access: ReturnType<typeof state.useIPTVLibraryAccess>;
  results: ReturnType<typeof useSearchResults>;
  setText(text: string): void;
}
let shown: Shown;

const nextFrame = () => new Promise<void>((resolve) => clock.nextFrame(resolve));

async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

const measurements = {
  /** So many channels, films and series each. */
  async addLibrary(count: number): Promise<void> {
    for (const section of KINDS) {
      const session = await beginProviderLibraryImport('tv', { section });
      for (let first = 0; first < count; first += BATCH) {
        // Each batch is a full one, so count has to be a multiple of 500; 100,000 titles make 200
        // batches.
        const rows = Array.from({ length: BATCH }, (_, row) => title(first + row));
        if (section === 'live') await session.insertChannelsBatch(rows);
        else if (section === 'movie') await session.insertMoviesBatch(rows);
        else await session.insertSeriesBatch(rows.map((row) => ({ ...row, seasons: [] })));
      }
      await session.commit();
    }
    // The bench stores its week of guide right after this step, so the guide's database is opened
    // here first.
    await getEpgDatabase();
    await AsyncStorage.setMany({
      'vl.v4.providers': JSON.stringify([
        { id: 'tv', name: 'TV', type: 'm3u', url: 'http://127.0.0.1:9/list' },
      ]),
      'vl.v4.current-provider': 'tv',
      'vl.v4.refresh.last.tv': String(Date.now()),
    });
  },

  /** What the home screen has read before anyone comes to search. */
  async readFirstPages(): Promise<void> {
    const { queryLiveChannels, queryMovies, querySeries } = shown.access;
    await Promise.all([queryLiveChannels, queryMovies, querySeries].map((query) => query({ limit: 100 })));
  },

  querySearch: (search: string) => time(() => shown.access.querySearch({ search, limit: 100 })),

  /** How long a page of tiles takes that is asked for right after a search. */
  async readPageDuringSearch(search: string, offset: number): Promise<number> {
    // Not awaited yet, so that the page of films is asked for while the search is under way.
    const answer = shown.access.querySearch({ search, limit: 100 });
    const took = await time(() => shown.access.queryMovies({ categoryId: '7', limit: 100, offset }));
    // Awaited outside the time, so that the search does not run on into the next round.
    await answer;
    return took;
  },

  /** From the last letter to the whole list, for those who press "Search" at once. */
  async search(text: string) {
    shown.setText(text);
    // Gives the new text a frame to be rendered before submit is called.
    await nextFrame();
    const start = performance.now();
    shown.results.submit();
    // Waits at least one frame, as the old results may still look finished, then until loading has
    // ended for this very text. The shared variable is read anew each time because a render
    // replaces it.
    do await nextFrame();
    while (shown.results.isLoading || shown.results.query !== text);
    const took = performance.now() - start;
    return { took, firstKind: shown.results.hits[0]?.mediaType };
  },
};
export type Measurements = typeof measurements;

function Stage() {
  const [text, setText] = useState('');
  const access = state.useIPTVLibraryAccess();
  const results = useSearchResults(text, false);
  const { isInitializing } = state.useIPTVAppState();
  useEffect(() => {
    // The effect lists no dependencies and so runs after every render, which keeps the
    // measurements from using an older submit or older results.
    shown = { access, results, setText };
    if (!isInitializing) Object.assign(window, { measurements });
  });
  return null;
}

registerRoot(() => (
  <SettingsProvider>
    <state.IPTVProvider>
      <Stage />
    </state.IPTVProvider>
  </SettingsProvider>
));
