/*
 * Times how channel lists get from an HTTP provider into the stored library, and sets the main
 * times against a floor such as bare SQLite inserts of the same number of rows. A child process
 * plays the provider on one fixed port, a freshly opened page runs the loaders through the host,
 * and the page's figures are joined here with the memory of the host. The groups run strictly one
 * after the other, because each needs a provider with another list length on that same port.
 * Temporary folders, pages and providers are released in `finally`, so a failed measurement leaves
 * none of them to the next.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { open, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { ProviderProfile } from '../../src/core/providerProfile';
import { PROVIDER_LIBRARY_SCHEMA } from '../../src/library/catalogue/schema';
import type { LibraryChannel } from '../../src/library/libraryTypes';
import { iterateM3UResponseLines } from '../../src/providers/m3u/iterateM3UResponseLines';
import { parseM3UFromLinesBatched } from '../../src/providers/m3u/parseM3U';
import { channelIdentity } from '../../src/providers/m3u/playlistIdentityEntries';
import { mapXtreamChannel } from '../../src/providers/xtream/mapXtreamItems';
import { SERVER_TIME_ZONE } from '../provider/streamAddress';
import type { Figure } from './Bench';
import { bareInsertion } from './bareInsertion';
import { bestOf } from './bestOf';
import type { LoadFigures } from './loadersPage/page';
import { openHostPage } from './openHostPage';
import { watchHostMemory } from './watchHostMemory';

/**
 * Fixed rather than picked at start, since the profiles below carry the origin and are built
 * before any provider runs.
 */
const PORT = 18_090;
const ORIGIN = `http://127.0.0.1:${PORT}`;
/**
 * In a query the space has to be percent-encoded; the profile below holds the same password in
 * plain form.
 */
const LOGIN = 'username=anna&password=blue%20kettle';
const ROUNDS = 2;

/**
 * `channels` is both the length the provider is started with and the count that a load must reach.
 * `path` is fetched directly, to weigh the reply, while `profile` is what the loaders get.
 */
interface List {
  name: string;
  channels: number;
  path: string;
  profile: ProviderProfile;
}

const XTREAM_LIST: List = {
  name: 'Xtream list',
  channels: 300_000,
  path: `/player_api.php?${LOGIN}&action=get_live_streams`,
  profile: {
    id: 'xtream',
    name: 'Xtream',
    type: 'xtream',
    url: ORIGIN,
    username: 'anna',
    password: 'blue kettle',
  },
};
/** As long as the lists of large accounts are. */
const USUAL_XTREAM_LIST: List = { ...XTREAM_LIST, name: 'usual Xtream list', channels: 85_000 };
/** Just under 128 MiB, the largest that is allowed. */
const PLAYLIST: List = {
  name: 'playlist',
  channels: 519_000,
  path: '/playlist.m3u',
  profile: { id: 'list', name: 'List', type: 'm3u', url: `${ORIGIN}/playlist.m3u` },
};

/**
 * The second load reuses the profile of the playlist: it holds only an address, so the length is
 * decided by the count that the provider process is started with.
 */
const SECOND_LOAD = 200_000;

/** A provider in a process of its own, so that it does not take the host's time. */
async function withProvider<T>(channels: number, work: () => Promise<T>): Promise<T> {
  // Its stdout is piped because the first output there serves as the signal to begin; errors go
  // straight to the console of the bench.
  const provider = spawn(
    process.execPath,
    ['tests/runTypeScript.mjs', 'tests/bench/providerProcess.ts', `${PORT}`, `${channels}`],
    { stdio: ['ignore', 'pipe', 'inherit'] },
  );
  // Without this wait the first request could arrive before anything listens on the port.
  await once(provider.stdout, 'data');
  try {
    return await work();
  } finally {
    // `kill` only sends the signal. The port is free for the next provider once the process has
    // really exited.
    provider.kill();
    await once(provider, 'exit');
  }
}

/** From HTTP to the published library, in a new page with an empty data folder. */
async function load(
  profile: ProviderProfile,
  withIdentities = false,
): Promise<LoadFigures & { hostMemory: number }> {
  const { page, close } = await openHostPage('loadersPage');
  // The call is evaluated as source text in the page, where `measurements` is a global; JSON makes
  // the profile a valid literal in it.
  const call = `measurements.load(${JSON.stringify(profile)}, ${withIdentities})`;
  try {
    // Begun after the page is open, so that building and starting it do not count as memory of the
    // load.
    const endMemoryWatch = watchHostMemory();
    const figures = (await page.evaluate(call)) as LoadFigures;
    return { ...figures, hostMemory: endMemoryWatch() };
  } finally {
    await close();
  }
}

async function measureLoad({ name, channels, path, profile }: List): Promise<Figure[]> {
  // Also lets the provider write its list before the clock runs.
  const reply = Buffer.from(await (await fetch(`${ORIGIN}${path}`)).arrayBuffer());
  const megabytes = reply.length / 1_048_576;
  // The rows of an account are mapped from the reply itself, those of a playlist are made up from
  // the count alone. Either way the floor inserts as many rows as the load has to bring.
  const rows = profile.type === 'xtream' ? accountChannels(reply.toString()) : playlistChannels(channels);
  const loads: Awaited<ReturnType<typeof load>>[] = [];
  const best = await bestOf(ROUNDS, {
    floor: () => bareInsertion(rows),
    async took() {
      const figures = await load(profile);
      // A load that lost channels would look fast, so it ends the bench instead of giving a
      // figure.
      if (figures.channels !== channels) throw new Error(`${figures.channels} of ${channels} channels came`);
      loads.push(figures);
      return figures.took;
    },
  });
  // The worst of the rounds, taken for each figure by itself. With page and host at 100 and 150 MB
  // in one round and 120 and 130 MB in the next, the sum reported is 270 MB, though neither round
  // went beyond 250.
  const most = (figure: keyof (typeof loads)[number]) => Math.max(...loads.map((figures) => figures[figure]));
  return [
    {
      what: `${name}, ${megabytes.toFixed(1)} MiB, ${channels} channels / bare insertion`,
      ...best,
      limit: 3.3,
    },
    { what: `${name}: longest hold of the page (at most 20 ms)`, took: most('longestHold') },
    {
      what: `${name}: more memory of page and host (at most 300 MB)`,
      took: most('memory') + most('hostMemory'),
      unit: 'MB',
    },
  ];
}

/** The playlist as the app loads it: what its items are known by is written as well, and so it is in the floor. */
async function measureLoadWithIdentities({ channels, profile }: List): Promise<Figure> {
  const rows = playlistChannels(channels);
  const best = await bestOf(ROUNDS, {
    // Two separate insertions, added up, because a load with identities writes both kinds of rows.
    floor: () => bareInsertion(rows) + bareIdentityInsertion(rows),
    took: async () => (await load(profile, true)).took,
  });
  return {
    what: 'playlist with the identities of its items / bare insertion of both',
    ...best,
    limit: 1.5,
  };
}

/** Favourites follow the items of a playlist that is loaded again: each stored identity is looked for in the new list. */
async function measureSecondLoad(): Promise<Figure> {
  const { page, close } = await openHostPage('loadersPage');
  const call = `measurements.load(${JSON.stringify(PLAYLIST.profile)}, true)`;
  try {
    // The elements of the array are awaited in order, so the second load starts after the first
    // has ended. Both run in one page over one data folder; that is how the second finds the
    // identities stored by the first.
    const [first, second] = [await page.evaluate(call), await page.evaluate(call)] as LoadFigures[];
    return {
      what: `${SECOND_LOAD} channels with their identities, the second load / the first`,
      took: second!.took,
      floor: first!.took,
      limit: 1.3,
    };
  } finally {
    await close();
  }
}

function bareIdentityInsertion(channels: readonly LibraryChannel[]): number {
  const directory = mkdtempSync(join(tmpdir(), 'velmora-floor-'));
  const database = new Database(join(directory, 'floor.db'));
  try {
    database.exec(`PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; ${PROVIDER_LIBRARY_SCHEMA}`);
    const insert = database.prepare(
      "INSERT INTO provider_m3u_identity_index VALUES ('provider', @section, @identityKind, @itemId, @locator, @metadataSignature, @name, @categoryId)",
    );
    const entries = channels.map((channel) => ({
      ...channelIdentity(channel),
      name: channel.name,
      categoryId: channel.categoryId,
    }));
    const start = performance.now();
    // One transaction around all rows; otherwise SQLite would commit after each insert and the
    // floor would mostly measure commits.
    database.exec('BEGIN IMMEDIATE');
    for (const entry of entries) insert.run(entry);
    database.exec('COMMIT');
    return performance.now() - start;
  } finally {
    // Closed before its folder goes, as some systems refuse to delete a file that is open.
    database.close();
    rmSync(directory, { recursive: true });
  }
}

/** The parser alone, next to Node.js reading the same file line by line. */
async function measureParsing(): Promise<Figure> {
  const directory = mkdtempSync(join(tmpdir(), 'velmora-bench-'));
  const path = join(directory, 'playlist.m3u');
  try {
    const reply = await fetch(`${ORIGIN}${PLAYLIST.path}`);
    // Both sides read this copy from disk, so the network has no part in the comparison.
    if (reply.body) await writeFile(path, reply.body);
    const best = await bestOf(3, {
      floor: () =>
        time(async () => {
          const file = await open(path);
          // The empty body is the point: lines are split and dropped, which is the least a parser
          // has to do.
          for await (const _ of file.readLines());
        }),
      took: () =>
        time(async () => {
          // The reply is a stub without any header, the bytes come from `nativeFile`, and an
          // infinite `maxBytes` keeps a size limit from cutting the run short.
          const lines = iterateM3UResponseLines(
            { headers: { get: () => null } },
            { maxBytes: Number.POSITIVE_INFINITY, nativeFile: { size: null, open: () => openFile(path) } },
          );
          const { channels } = await parseM3UFromLinesBatched(lines, { materializeSeries: false });
          if (channels !== PLAYLIST.channels) throw new Error(`${channels} channels were found`);
        }),
    });
    return { what: 'parsing the playlist alone / reading its lines', ...best, limit: 6 };
  } finally {
    rmSync(directory, { recursive: true });
  }
}

async function openFile(path: string) {
  const file = await open(path);
  return {
    async read(maxBytes: number) {
      // Without a position, each read goes on where the last one ended. `allocUnsafeSlow` gives
      // the chunk memory outside Node's shared pool, but uninitialised, so only the part that was
      // filled is handed on; at the end of the file that is an empty chunk.
      const { buffer, bytesRead } = await file.read(Buffer.allocUnsafeSlow(maxBytes), 0, maxBytes);
      return buffer.subarray(0, bytesRead);
    },
    close: () => file.close(),
  };
}

async function time(work: () => Promise<void>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** The channels of an account as its load stores them: with less in its rows, the floor would be too low. */
function accountChannels(list: string): LibraryChannel[] {
  const options = {
    categoryMap: new Map(),
    liveExtension: 'ts',
    liveStreamUrlPrefix: `${ORIGIN}/live/anna/blue%20kettle/`,
    timeZone: SERVER_TIME_ZONE.name,
  };
  return (JSON.parse(list) as unknown[]).map((raw, index) => mapXtreamChannel(raw, index, options));
}

function playlistChannels(count: number): LibraryChannel[] {
  return Array.from({ length: count }, (_, index) => {
    // Multiplying by an odd number modulo 2^32 never maps two indexes below 2^32 to the same
    // value, so the ids are unique, yet not sorted: index 0 gives 9e3779b1 and index 1 gives
    // 3c6ef362. `>>> 0` removes the sign that `Math.imul` may leave, and the padding keeps all ids
    // equally long.
    const digits = (Math.imul(index + 1, 0x9e3779b1) >>> 0).toString(16).padStart(8, '0');
    return {
      id: `m3u:${digits}${digits}~${digits}${digits}`,
      providerOrder: index,
      name: `UK: Silver Oak Sports ${index} HD`,
      url: `${ORIGIN}/live/anna/blue%20kettle/${1001 + index}.ts`,
      logo: `${ORIGIN}/logo/${1001 + index}.svg`,
      group: 'UK | Sports',
      categoryId: `${index % 13}`,
      tvgId: `ch${index}.uk`,
      epgChannelId: `ch${index}.uk`,
      isAdult: false,
    };
  });
}

export default async function measureLoaders(): Promise<Figure[]> {
  // The spreads are evaluated in order, each awaiting its provider's end before the next one
  // starts.
  return [
    ...(await withProvider(PLAYLIST.channels, async () => [
      await measureParsing(),
      ...(await measureLoad(PLAYLIST)),
      await measureLoadWithIdentities(PLAYLIST),
    ])),
    ...(await withProvider(SECOND_LOAD, async () => [await measureSecondLoad()])),
    ...(await withProvider(XTREAM_LIST.channels, () => measureLoad(XTREAM_LIST))),
    ...(await withProvider(USUAL_XTREAM_LIST.channels, () => measureLoad(USUAL_XTREAM_LIST))),
  ];
}
