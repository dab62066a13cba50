/*
 * Serves a large playlist from a small local server, lets the state page add it, and then changes
 * the host in all its addresses round by round while the page follows. The address of the playlist
 * itself stays the same, so only its content tells of the move.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Figure } from './Bench';
import { openHostPage } from './openHostPage';
import type { Measurements } from './statePage/page';

/**
 * Exists only in the page; the functions given to `evaluate` run there, not in Node.js.
 */
declare const measurements: Measurements;

const ENTRIES = 80_000;
const ROUNDS = 4;
/**
 * Each run of eight entries holds three channels, four movies and one episode, so 80,000 entries
 * make 30,000, 40,000 and 10,000.
 */
const KINDS = ['live', 'live', 'live', 'movie', 'movie', 'movie', 'movie', 'series'] as const;

/** As long as the lists of large accounts are. From one to the next, nothing but the host changes. */
function playlistOf(host: string): string {
  const entries = Array.from({ length: ENTRIES }, (_, index) => {
    const kind = KINDS[index % KINDS.length]!;
    const name = kind === 'series' ? `Harbour ${index % 997} S01E${index}` : `Silver Oak ${index} HD`;
    const file = kind === 'live' ? index : `${index}.mkv`;
    return `#EXTINF:-1 group-title="Group ${index % 40}",${name}\nhttp://${host}/${kind}/anna/secret/${file}`;
  });
  return ['#EXTM3U', ...entries].join('\n');
}

/** A provider moves, and with it each title gets another id, which locks and favourites follow. */
export default async function measureMovedPlaylist(): Promise<Figure[]> {
  let playlist = playlistOf('tv.example');
  // Reads the variable at each request, so assigning a new playlist is enough to change what is
  // served.
  const server = createServer((_request, reply) => reply.end(playlist));
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const { port } = server.address() as AddressInfo;
  const { page, close } = await openHostPage('statePage');
  try {
    // `typeof` keeps the check from throwing while `shown` is not yet defined.
    await page.waitForFunction("typeof shown !== 'undefined' && !shown.app.isInitializing");
    await page.evaluate((url) => measurements.addPlaylist(url), `http://127.0.0.1:${port}/list.m3u`);
    const moves: Awaited<ReturnType<Measurements['followMove']>>[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      // The round number gives a host not used before; a repeated one would move nothing.
      playlist = playlistOf(`${round}.example`);
      moves.push(await page.evaluate((entries) => measurements.followMove(entries), ENTRIES));
    }
    // Taken for each figure alone, so a ratio may join two different rounds.
    const least = (figure: keyof (typeof moves)[number]) => Math.min(...moves.map((move) => move[figure]));
    const what = `${ENTRIES.toLocaleString('en')} titles have moved`;
    return [
      {
        what: `${what}: longest hold of the page / going through their ids once`,
        took: least('longestHold'),
        floor: least('goingThrough'),
        limit: 3,
      },
      {
        what: `${what}: longest time that a locked one is open / the load`,
        took: least('open'),
        floor: least('load'),
        limit: 0.15,
      },
    ];
  } finally {
    await close();
    server.close();
  }
}
