import { startCloudServer } from '../cloud/startCloudServer';
import type { Misbehaviour } from '../provider/misbehaviour';
import { chance, pick } from '../provider/random';
import { startProviderServer } from '../provider/startProviderServer';
import type { Home } from './Possession';

type Fault = Omit<Misbehaviour, 'match'>;

/** What providers do to the lists that they are asked for. */
const FAULTS: readonly Fault[] = [
  {},
  {},
  { hangUp: true },
  { silent: true },
  { delayMs: 400 },
  { status: 503 },
  { status: 200, body: '{"error": "Too many requests"}' },
  { status: 200, body: '<html>Bad gateway</html>' },
  { breakAfter: 20_000 },
  { padTo: 3_000_000 },
];
/** A list that ends early, as if it were whole. */
const ENDS_EARLY: Fault = { truncateAfter: 20_000 };

/** What an import asks for, by the kind of the provider. */
const LISTS = {
  xtream: [
    'get_live_streams',
    'get_vod_streams',
    'get_series',
    'get_live_categories',
    'player_api',
    'xmltv.php',
  ],
  m3u: ['playlist.m3u', 'guide.xml'],
  stalker: ['handshake', 'get_genres', 'type=itv', 'type=vod', 'type=series', 'get_epg_info'],
};

export type BesiegedProvider = keyof typeof LISTS;
export const BESIEGED_PROVIDERS = Object.keys(LISTS) as BesiegedProvider[];

/**
 * The most channels, movies and series. An import writes 20,000 rows at a time: kills find it half there only where lists
 * are longer. A playlist would have episodes in place of series.
 */
const LONGEST: Record<BesiegedProvider, readonly number[]> = {
  xtream: [3_000, 60_000, 30_000],
  m3u: [3_000, 60_000, 0],
  stalker: [600, 4_000, 2_000],
};

const CLOUD_FAULTS: readonly Fault[] = [
  { hangUp: true },
  { silent: true },
  { delayMs: 400 },
  { status: 401 },
  { status: 403, body: '{"error": {"message": "Rate Limit Exceeded"}}' },
  { status: 503 },
  { breakAfter: 20 },
];
const CLOUD_REQUESTS = ['/upload', 'alt=media', '/drive/v3/files', '/token'];
const BACKUP = 'velmora-provider-sync-v4.json';

/** The servers that a household needs. None of them can be relied on during an attack. */
export async function startSurroundings(seed: number, type: BesiegedProvider) {
  // Nobody can see that of a playlist.
  const faults = type === 'm3u' ? FAULTS : [...FAULTS, ENDS_EARLY];
  // A portal is read category by category: a part of one offer beside a part of the next would pass for a loss.
  const nameOffer = (attack: number) => (type === 'stalker' ? 0 : attack);
  const offerFor = (attack: number) =>
    LONGEST[type].map((most, place) =>
      Math.floor((0.1 + 0.9 * chance(seed, nameOffer(attack), place + 1)) * most),
    );
  const provider = await startProviderServer();
  // One viewing for each app: a place that nobody has given back is missed.
  const station = await startProviderServer({ hasStreamsToTry: true, account: { connectionLimit: 2 } });
  const cloud = await startCloudServer({ isQuick: true });
  cloud.signIn.consent = 'always';
  /** The backup as it was after each recovery. */
  const backups: string[] = [];
  let offer: readonly number[] = [];
  let hasOldBackup = false;

  function changeOffer(attack: number): void {
    offer = offerFor(attack);
    const [channels, movies, series] = offer;
    provider.setCatalogue({ channels, movies, series }, nameOffer(attack));
  }
  changeOffer(0);

  return {
    cloudService: cloud.origin,
    get home(): Pick<Home, 'provider' | 'offers' | 'channel'> {
      return {
        provider: { id: 'siege', name: 'Siege', type, ...provider.accounts[type] },
        offers: [offer],
        channel: station.addressOf('Transport stream'),
      };
    },
    /** The cloud has gone back to a former state, and people have to choose. */
    get hasOldBackup() {
      return hasOldBackup;
    },

    behave(): void {
      provider.behave();
      cloud.behave();
    },
    noteBackup(): void {
      backups.push(cloud.drive.read(BACKUP) ?? '');
    },

    offerFor,
    misbehave(attack: number): void {
      changeOffer(attack);
      provider.misbehave({ match: pick(LISTS[type], seed, attack, 4), ...pick(faults, seed, attack, 5) });
      const request = pick(CLOUD_REQUESTS, seed, attack, 6);
      cloud.misbehave({ match: request, times: 2, ...pick(CLOUD_FAULTS, seed, attack, 7) });
      hasOldBackup = chance(seed, attack, 8) < 0.25;
      if (hasOldBackup) {
        // What came after that is no former state of what they make now, and could pass for a later one.
        backups.length = 1 + Math.floor(chance(seed, attack, 9) * backups.length);
        cloud.drive.change(BACKUP, backups.at(-1));
      }
    },

    close: () => Promise.all([provider.close(), station.close(), cloud.close()]),
  };
}
