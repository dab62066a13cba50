/*
 * Runs the library editor and the sorting screen against a host and offers timed steps to the
 * bench as window.measurements. The host's modules are installed first and the app's modules
 * imported after that. Home draws nothing; its effect hands the current editor and loading state
 * to module variables, from which the measurements work. A run stores a library, starts the page
 * again, waits in settle and only then reads, moves or opens the sorting screen.
 */
import { useEffect } from 'react';
import type { LibraryEditorScope } from '../../../src/library/editor/libraryEditorTypes';
import type { LibraryChannel } from '../../../src/library/libraryTypes';
import { clock } from '../../../src/native/clock';
import { connectToHost } from '../../../src/native/host/connectToHost';
import { installNativeModules } from '../../../src/native/nativeModules';
import { registerRoot } from '../../../src/ui/registerRoot';
import { watchThread } from '../watchThread';

const connection = await connectToHost(new WebSocket(`ws://${location.host}/`));
if (!connection) throw new Error('The host does not answer');
installNativeModules(connection.modules);
/**
 * These are imported dynamically because static imports would be evaluated before the native
 * modules are installed.
 */
const { SettingsProvider } = await import('../../../src/core/settings/SettingsProvider');
const { ThemeProvider } = await import('../../../src/core/theme/ThemeProvider');
const { AsyncStorage } = await import('../../../src/core/storage/asyncStorage');
const { LIBRARY_CUSTOMIZATION_STORAGE_KEY } = await import('../../../src/core/storage/storageKeys');
const { beginProviderLibraryImport } = await import('../../../src/library/catalogue/providerLibrary');
const { getProviderLibraryReader } = await import('../../../src/library/catalogue/providerLibraryDatabase');
const { LibrarySortScreen } = await import('../../../src/editor/order/LibrarySortScreen');
const state = await import('../../../src/state');
const { NavigationStack, pressRemoteKey, rootNavigation } = await import('../../../src/ui/ui');

const BATCH = 500;

/** As a playlist has them: long ids that are in no order. */
function channel(index: number, categoryId: string): LibraryChannel {
  const name = `${['DE', 'FR', 'UK', 'GR'][index % 4]}: Evening Channel ${index + 1} HD`;
  // The product stays below 2^53 for the 300,000 channels used here, so the remainder is exact,
  // and it differs for each of them. Index 1 gives 9e3779b1 and index 2 gives 3c6ef362, so the ids
  // sort differently from providerOrder.
  const id = `m3u:${((index * 2654435761) % 4294967296).toString(16).padStart(24, '0')}`;
  return { id, providerOrder: index, name, url: `http://127.0.0.1:9/${index}.ts`, categoryId };
}

/**
 * The number of channels doubles as the id of the category: 50,000 becomes tv:live:category:50000,
 * which addLibrary fills under the categoryId 50000.
 */
const scopeOf = (channels: number): LibraryEditorScope => ({
  kind: 'items',
  providerId: 'tv',
  section: 'live',
  categoryKey: `tv:live:category:${channels}`,
});

async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

async function hasFocus(label: string): Promise<void> {
  // Looks once a frame and has no time limit of its own. The label is matched in part, so callers
  // include the words around a number: "position 1 of" does not fit "position 10 of".
  while (!document.activeElement?.ariaLabel?.includes(label))
    await new Promise<void>((resolve) => clock.nextFrame(resolve));
}

type Editor = ReturnType<typeof state.useIPTVLibraryEditor>;
let editor: Editor;
/**
 * True until Home has reported otherwise, so that settle cannot return before the first report.
 */
let isLoading = true;

const measurements = {
  /** One category for each of these numbers, with as many channels. */
  async addLibrary(sizes: readonly number[]): Promise<void> {
    const session = await beginProviderLibraryImport('tv', { section: 'live' });
    for (const size of sizes) {
      for (let first = 0; first < size; first += BATCH) {
        // 50,000 channels make 100 batches; the smaller of the two lengths keeps a last batch from
        // going past the size.
        const rows = Array.from({ length: Math.min(BATCH, size - first) }, (_, row) => {
          const item = channel(first + row, String(size));
          // The same index gives the same id in each category, so the size is added to keep the
          // ids apart.
          return { ...item, id: `${item.id}~${size}` };
        });
        await session.insertChannelsBatch(rows);
      }
    }
    await session.commit();
    // With a library that is complete, nothing is loaded at the start.
    for (const section of ['movie', 'series'] as const)
      await (await beginProviderLibraryImport('tv', { section })).commit();
    await AsyncStorage.setMany({
      'vl.v4.providers': JSON.stringify([
        { id: 'tv', name: 'TV', type: 'm3u', url: 'http://127.0.0.1:9/list' },
      ]),
      'vl.v4.current-provider': 'tv',
      'vl.v4.refresh.last.tv': String(Date.now()),
    });
  },

  /** After its start the app still takes the library in, which makes every earlier page of it out of date. */
  async settle(): Promise<void> {
    while (isLoading) await new Promise<void>((resolve) => clock.nextFrame(resolve));
  },

  /** What the rows of the category cost at least. */
  readRows: (channels: number) =>
    time(async () => {
      // Asks the database without the editor, and for the whole category rather than one page.
      const db = await getProviderLibraryReader();
      await db.all(
        `SELECT id, name, is_adult FROM provider_channels WHERE source_id = ? AND category_id = ?
         ORDER BY sort_order, sort_name, id`,
        ['tv', String(channels)],
      );
    }),

  /** Moves the row at `from` before the one at `to`, then reads the first page again. */
  async move(channels: number, from: number, to: number) {
    const scope = scopeOf(channels);
    const rowAt = async (place: number) => {
      const page = await editor.readPage(scope, place, 1);
      return { key: page.rows[0]?.key ?? '', revision: page.revision };
    };
    const target = await rowAt(from);
    const before = await rowAt(to);
    // The revision is that of the second read, the latest one known before the move.
    const request = {
      scope,
      targetKey: target.key,
      beforeKey: before.key,
      expectedRevision: before.revision,
    };
    let status = '';
    // The watch runs on through the read after the move, so the hold covers both.
    const stop = watchThread();
    const move = await time(async () => {
      ({ status } = await editor.moveBefore(request));
    });
    // Without this, a move that was not applied would be counted as a time.
    if (status !== 'applied') throw new Error(`The move was ${status}`);
    const page = await time(() => editor.readPage(scope, 0, 100));
    return { move, page, hold: stop().longestHold };
  },

  async readFirstPage(channels: number) {
    // Only the list that was read last is remembered.
    await editor.readPage({ kind: 'categories', providerId: 'tv', section: 'live' }, 0, 1);
    // Started only now, so that the read of the categories is not in the hold.
    const stop = watchThread();
    const page = await time(() => editor.readPage(scopeOf(channels), 0, 100));
    return { page, hold: stop().longestHold };
  },

  /** The bare write of all that a move has written. */
  async writeAgain(): Promise<number> {
    // Reading the text is left out of the time; only storing it counts.
    const text = await AsyncStorage.getItem(LIBRARY_CUSTOMIZATION_STORAGE_KEY);
    return time(() => AsyncStorage.setItem(LIBRARY_CUSTOMIZATION_STORAGE_KEY, text ?? ''));
  },

  openScreen: (channels: number) => rootNavigation.navigate('LibrarySort', { scope: scopeOf(channels) }),

  /** Presses "End" and waits until the last row has the focus. */
  async goToEnd(channels: number) {
    // The keys count from the first row, so the screen has to be there with its focus.
    await hasFocus('position 1 of');
    pressRemoteKey('ArrowRight');
    pressRemoteKey('ArrowRight');
    const stop = watchThread();
    const took = await time(async () => {
      pressRemoteKey('Enter');
      // The label has the number grouped, as in "position 50,000 of".
      await hasFocus(`position ${channels.toLocaleString('en')} of`);
    });
    // Taken before the screen is left, so that leaving it is not measured. The reset gives the
    // next round Home to start from.
    const hold = stop().longestHold;
    rootNavigation.resetRoot({ index: 0, routes: [{ name: 'Home' }] });
    return { took, hold };
  },
};
export type Measurements = typeof measurements;

function Home() {
  const value = state.useIPTVLibraryEditor();
  const { isInitializing, libraryLoadStatus } = state.useIPTVAppState();
  useEffect(() => {
    // The variables are set before the measurements appear on the window, so whoever waits for
    // them finds an editor.
    editor = value;
    isLoading = libraryLoadStatus.phase !== 'idle';
    if (!isInitializing) Object.assign(window, { measurements });
  }, [value, libraryLoadStatus, isInitializing]);
  return null;
}

const ROUTES = [
  { name: 'Home', component: Home },
  { name: 'LibrarySort', component: LibrarySortScreen },
];

registerRoot(() => (
  <SettingsProvider>
    <ThemeProvider>
      <state.IPTVProvider>
        <NavigationStack routes={ROUTES} />
      </state.IPTVProvider>
    </ThemeProvider>
  </SettingsProvider>
));
