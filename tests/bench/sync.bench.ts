/*
 * Measures for how long sync blocks the page of the built app when people return to it, in three
 * kinds of pass. All passes share one app and one cloud server. The app is filled with a household
 * and connected through its own settings screens, and only then is a second device set up in this
 * process. Each pass brings about its cause, lets comeBack fire the event and reads the longest
 * hold once the cloud has become quiet.
 */
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { createSecureStore } from '../../host/secure/createSecureStore';
import { categoryKeyOfId } from '../../src/library/customization/categoryKeys';
import { buildLibraryKey } from '../../src/library/keys/libraryKey';
import { installNativeModules } from '../../src/native/nativeModules';
import type { ProviderSyncAnchor } from '../../src/sync/local/providerSyncRecords';
import { installEverydayBrowser } from '../cloud/installEverydayBrowser';
import { type CloudServer, startCloudServer } from '../cloud/startCloudServer';
import type { Figure } from './Bench';
import { bestOf } from './bestOf';
import { openBuiltApp } from './openBuiltApp';

const ROUNDS = 5;
const LIMIT_MS = 50;
const CHANNELS = 50_000;
const FAVORITES = 5_000;
const FAVORITES_KEY = 'vl.v5.collections.favorites';
const CUSTOMIZATION_KEY = 'vl.v4.library.customization';

type App = Awaited<ReturnType<typeof openBuiltApp>>;

/** What a household has gathered in years: 3.5 MB. */
function describeHousehold(dataDirectory: string): Record<string, string> {
  const library = new Database(join(dataDirectory, 'databases', 'velmora_provider_library_v4.db'), {
    readonly: true,
  });
  const channels = library.prepare('SELECT id, name, category_id, logo FROM provider_channels').all() as {
    id: string;
    name: string;
    category_id: string;
    logo: string;
  }[];
  library.close();
  // The list runs from new to old: each favourite is 1 ms older than the one before it, so the
  // last, with index 4,999, has 1,759,999,995,001.
  const favorites = channels.slice(0, FAVORITES).map(({ id, name, category_id, logo }, index) => {
    const libraryKey = buildLibraryKey('tv', 'live', id);
    return {
      ...{ id: libraryKey, libraryKey, providerId: 'tv', providerName: 'TV', providerItemId: id },
      ...{ type: 'live', name, icon: logo, categoryId: category_id, addedAt: 1_760_000_000_000 - index },
    };
  });
  const itemOrderByCategory: Record<string, string[]> = {};
  // This reverses the array in place, so it has to come after the favourites are taken from its
  // front. Rows a, b, c of one category are stored in the order c, b, a, which differs from the
  // one that was read.
  for (const { id, category_id } of channels.reverse()) {
    const key = categoryKeyOfId('live', category_id);
    itemOrderByCategory[key] ??= [];
    itemOrderByCategory[key].push(id);
  }
  return {
    [FAVORITES_KEY]: JSON.stringify(favorites),
    [CUSTOMIZATION_KEY]: JSON.stringify({ version: 1, profiles: { tv: { live: { itemOrderByCategory } } } }),
  };
}

/** Another device of the household, with its key, takes all that is there and adds a favourite. */
async function prepareOtherDevice(app: App, cloud: CloudServer): Promise<() => Promise<string>> {
  // Read anew: the app has put its key there since.
  const secureStore = createSecureStore({ directory: app.dataDirectory });
  installNativeModules({ ...app.modules, secureStore });
  // They look for the device when they are loaded.
  const { connectDevice } = await import('../cloud/connectDevice');
  const { operationContext, sourceWith } = await import('../cloud/MemoryCloud');
  const { runProviderSyncOnce } = await import('../../src/sync/operations/runProviderSyncOnce');
  let added = 0;
  // Each call stands for a new device, with an empty source and no anchor, so nothing is carried
  // over from the round before except the count of added films.
  return async () => {
    const device = { source: sourceWith() };
    let anchor: ProviderSyncAnchor | null = null;
    const context = {
      ...operationContext(connectDevice(cloud).adapter, device),
      // The anchor lives in this variable only. What the restore sets is what the sync after it
      // gets.
      getAnchor: async () => anchor,
      async setAnchor(next: ProviderSyncAnchor) {
        anchor = next;
      },
      // There is never an operation to resume here, and one that is set is dropped.
      getPendingOperation: async () => null,
      setPendingOperation: async () => {},
      clearPendingOperation: async () => {},
      allowInitialUpload: false,
      allowLegacyMigration: false,
    };
    // The restore comes first: the upload below has to contain the favourites of the household as
    // well as the new film.
    await runProviderSyncOnce({ ...context, mode: 'restore' });
    added += 1;
    // The number grows with every call. With a key used before, the app would already have it
    // among its favourites, and the wait for the change would end before the pass had done
    // anything.
    const libraryKey = buildLibraryKey('tv', 'movie', `new-${added}`);
    const film = { id: libraryKey, libraryKey, providerId: 'tv', type: 'vod', name: 'Film' } as const;
    const { favorites } = device.source;
    device.source.favorites = [
      { ...film, providerItemId: `new-${added}`, addedAt: Date.now() },
      ...favorites,
    ];
    const { status } = await runProviderSyncOnce({ ...context, mode: 'sync' });
    // A round without an upload would leave the app waiting for a film that never comes.
    if (status !== 'uploaded') throw new Error(`The other device ended with ${status}`);
    return libraryKey;
  };
}

/** The longest time for which the page could do nothing else. It stands alone: the browser is handed it as text. */
function watchHolds(): () => number {
  let longest = 0;
  let last = performance.now();
  const timer = setInterval(() => {
    const now = performance.now();
    // The timer is due again almost at once, so a long gap between two ticks means that something
    // else held the thread. Ticks at 100 and 184 ms give 84.
    longest = Math.max(longest, now - last);
    last = now;
  });
  return () => {
    clearInterval(timer);
    return longest;
  };
}

/** How long sync holds up the app, with 5,000 favourites and 50,000 channels in an order, when people come back to it. */
export default async function measureSync(): Promise<Figure[]> {
  const cloud = await startCloudServer();
  cloud.signIn.consent = 'always';
  installEverydayBrowser();
  // The variable belongs to the whole process, so it is deleted at the end for whatever runs
  // afterwards.
  process.env.VELMORA_CLOUD_SERVICE = cloud.origin;
  const app = await openBuiltApp({ channels: CHANNELS, movies: 20, series: 0 });
  const { page, provider, keyValueStore, dataDirectory, reload, close } = app;
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  // Without a file this is undefined, and a comparison with undefined is false, so a pass goes on
  // waiting.
  const revision = () => JSON.parse(cloud.drive.files[0]?.content ?? '{}').revision;
  const readings = () => cloud.requests.filter((request) => request.endsWith('alt=media')).length;

  async function whenQuiet(): Promise<void> {
    // Quiet means 500 ms without a new request. Starting at -1 forces at least one such wait: with
    // 3 requests it notes 3, waits, and ends if there are still 3.
    for (let seen = -1; seen !== cloud.requests.length; await delay(500)) seen = cloud.requests.length;
  }

  /** The longest hold until all is done that follows. */
  async function comeBack(hasPassed: () => boolean | Promise<boolean>): Promise<number> {
    // The handle keeps the function that stops the watch inside the page, where it is called after
    // the pass.
    const watch = await page.evaluateHandle(watchHolds);
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    while (!(await hasPassed())) await delay(50);
    // The sign that hasPassed looks for may come before the last requests, and holds during these
    // count as well.
    await whenQuiet();
    return watch.evaluate((stop) => stop());
  }

  try {
    await keyValueStore.setMany(describeHousehold(dataDirectory));
    // The household was written straight into the store, so the page is loaded again to start from
    // it.
    await reload();
    await page.getByRole('tab', { name: 'Settings' }).click();
    await page.getByText('Playlists / Providers').first().click();
    await press('Open Google Drive synchronization settings');
    await press('Connect Google Drive');
    await press('Create new backup');
    await page.getByRole('dialog').getByText('Create new backup', { exact: true }).click();
    await page.getByText('A separate encrypted backup was created').waitFor();
    await reload();
    await page.getByRole('button', { name: 'Play' }).first().waitFor();
    await whenQuiet();
    // Only now is there a backup to restore and a key in the secure store to read it with.
    const changeElsewhere = await prepareOtherDevice(app, cloud);

    const passes = {
      async 'that sends a change'() {
        await page.getByText(provider.catalogue.movie(0).name).last().click();
        // Each click turns the favourite over, so the label depends on the round before. Either
        // way there is a change to send.
        await page
          .getByLabel(/^(Add to|Remove from) favorites$/)
          .last()
          .click();
        await page.keyboard.press('Escape');
        const before = revision();
        return comeBack(() => revision() > before);
      },
      async 'that takes a change over'() {
        const added = await changeElsewhere();
        // The key of the new film among the stored favourites shows that the change has arrived.
        return comeBack(async () => (await keyValueStore.getItem(FAVORITES_KEY))?.includes(added) === true);
      },
      async 'with nothing to do'() {
        const before = readings();
        // Such a pass leaves neither a new revision nor a new favourite, so its end is told by two
        // more downloads: after 7 it waits for the count to be 9.
        return comeBack(() => readings() === before + 2);
      },
    };
    const figures: Figure[] = [];
    for (const [what, took] of Object.entries(passes)) {
      // The floor is a fixed 50 ms and not a timed run, so the limit of 1 is reached by a hold of
      // 50 ms.
      const best = await bestOf(ROUNDS, { took, floor: () => LIMIT_MS });
      figures.push({ what: `longest hold in a pass ${what}`, ...best, limit: 1 });
    }
    return figures;
  } finally {
    await close();
    await cloud.close();
    delete process.env.VELMORA_CLOUD_SERVICE;
  }
}
