/*
 * Reads one guide, filled once before the tests, through the queries for now and next, windows,
 * bounds, channel keys and searches. Times are minutes from today's noon in UTC, and `titlesOf`
 * reduces results to titles by channel. The last test writes under a provider of its own, so the
 * shared guide stays as the others expect it.
 */
import { beforeAll, expect, test } from 'vitest';
import type { SqlDatabase } from '../../native/sqlEngine';
import type { EpgProgram, EpgRecord } from '../epgTypes';
import { beginProviderEpgImport } from './beginProviderEpgImport';
import { getEpgDatabase } from './epgDatabase';
import { queryProviderEpgBounds } from './queryProviderEpgBounds';
import { queryProviderEpgChannelKeys } from './queryProviderEpgChannelKeys';
import { queryProviderEpgNowNext } from './queryProviderEpgNowNext';
import { queryProviderEpgSearch } from './queryProviderEpgSearch';
import { queryProviderEpgWindow } from './queryProviderEpgWindow';

const MINUTE = 60_000;
const NOON = Math.floor(Date.now() / 86_400_000) * 86_400_000 + 720 * MINUTE;
const at = (minutes: number) => NOON + minutes * MINUTE;

let db: SqlDatabase;

function program(channelId: string, title: string, from: number, to: number): EpgProgram {
  return { id: `${channelId} ${title}`, channelId, title, description: '', start: at(from), end: at(to) };
}

/**
 * Adds instead of replacing, so that one provider can hold programmes with different expiries.
 */
async function fill(id: string, programs: EpgProgram[], expiresAt?: number) {
  const session = await beginProviderEpgImport(db, id, { clearExisting: false, expiresAt });
  await session.insertBatch(programs);
  await session.commit();
}

function titlesOf(record: EpgRecord): Record<string, string[]> {
  return Object.fromEntries(
    Object.entries(record).map(([key, programs]) => [key, programs.map((found) => found.title)]),
  );
}

/**
 * Keys without programmes, which make the lists long; the real keys stand before or after them and
 * must be answered all the same.
 */
const manyKeys = Array.from({ length: 900 }, (_, index) => `other ${index}`);

beforeAll(async () => {
  db = await getEpgDatabase();
  // 'constructor' is a name that plain objects inherit, so a careless lookup of that channel would
  // find a function.
  await fill('p', [
    program('one', 'Morning', -60, 0),
    program('one', 'Café Straße', 0, 60),
    program('one', '100% Pure', 60, 90),
    program('one', '1000 Pure', 90, 120),
    program('constructor', 'Long film', -120, 240),
    program('constructor', 'Flash', -5, 10),
    program('later', 'Later', 300, 360),
  ]);
  await fill('p', [program('one', 'Expired', 10, 20), program('gone', 'Expired', 0, 600)], Date.now() - 1);
});

test('now and next: the programme with the latest start that runs, and the first one after it', async () => {
  const ask = async (minutes: number) =>
    titlesOf(await queryProviderEpgNowNext(db, 'p', [...keys, ...manyKeys, ...keys], at(minutes)));
  const keys = ['one', 'constructor', 'later', 'gone'];
  // At minute 0 'Morning' has just ended and no longer runs. 'Flash' started after 'Long film' and
  // hides it until minute 10, and 'later' has only a next programme.
  expect(await ask(0)).toEqual({
    ...Object.fromEntries(manyKeys.map((key) => [key, []])),
    one: ['Café Straße', '100% Pure'],
    constructor: ['Flash'],
    later: ['Later'],
    gone: [],
  });
  expect(await ask(15)).toMatchObject({ one: ['Café Straße', '100% Pure'], constructor: ['Long film'] });
});

test('a window holds what touches it; bounds join the channels that were asked for', async () => {
  const window = await queryProviderEpgWindow(db, 'p', [...manyKeys, 'one', '', 'one'], at(0), at(90));
  // Both edges count: 'Morning' ends at 0 and '1000 Pure' starts at 90. Unlike in now and next,
  // channels without programmes are left out.
  expect(titlesOf(window)).toEqual({ one: ['Morning', 'Café Straße', '100% Pure', '1000 Pure'] });
  expect(window.one?.[0]).toEqual(program('one', 'Morning', -60, 0));
  expect(await queryProviderEpgWindow(db, 'p', [''], at(0), at(90))).toEqual({});

  const bounds = (keys?: string[]) => queryProviderEpgBounds(db, 'p', keys);
  expect(await bounds()).toEqual({ minStart: at(-120), maxEnd: at(360) });
  expect(await bounds(['one', ...manyKeys, 'later'])).toEqual({ minStart: at(-60), maxEnd: at(360) });
  expect(await bounds(['gone'])).toBeNull();
  expect(await queryProviderEpgChannelKeys(db, 'p')).toEqual(['constructor', 'later', 'one']);
});

// The signs % and _ are taken literally, else '1_0' would find '100'. A limit of 0 still gives one
// result. A horizon of 60 minutes includes a start at 60, and a programme that ends at 90 is over
// at 90.
test.each([
  ['cafe  STRASSE', {}, { one: ['Café Straße'] }],
  ['100%', {}, { one: ['100% Pure'] }],
  ['1_0', {}, {}],
  ['pure', { limit: 0 }, { one: ['100% Pure'] }],
  ['pure', { horizonMs: 60 * MINUTE }, { one: ['100% Pure'] }],
  ['pure', { nowMs: at(90) }, { one: ['1000 Pure'] }],
  [
    'l',
    { channelKeys: [...manyKeys, 'later', 'constructor'], limit: 2 },
    { constructor: ['Long film', 'Flash'] },
  ],
  [' ', {}, {}],
])('a search for %j with %o', async (text, options, found) => {
  const nowMs = at(0);
  expect(titlesOf(await queryProviderEpgSearch(db, 'p', text, { nowMs, ...options }))).toEqual(found);
});

test('a guide of an earlier version is searched like one of today', async () => {
  await fill('greek', [program('a', 'ΟΔΥΣΣΕΥΣ', 0, 30)]);
  const find = (text: string) => queryProviderEpgSearch(db, 'greek', text, { nowMs: at(0) });
  // In lower case the typed 'ΟΔΥΣ' ends in ς, while the stored word has σ in that place; the two
  // must still match.
  await db.run("UPDATE epg_programs SET search_title = 'οδυσσευς' WHERE provider_id = 'greek'");
  for (const text of ['ΟΔΥΣ', 'Οδυσσεύς'])
    expect(titlesOf(await find(text)), text).toEqual({ a: ['ΟΔΥΣΣΕΥΣ'] });
  // Here ł has stayed while ś and ć have lost their marks. The title is untouched, so the match
  // comes from `search_title`.
  await db.run("UPDATE epg_programs SET search_title = 'miłosc' WHERE provider_id = 'greek'");
  expect(titlesOf(await find('Miłość'))).toEqual({ a: ['ΟΔΥΣΣΕΥΣ'] });
});
