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
  { truncateAfter: 20_000 },
  { breakAfter: 20_000 },
  { padTo: 3_000_000 },
];
const LISTS = ['get_live_streams', 'get_vod_streams', 'get_series', 'get_live_categories', 'player_api'];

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
export async function startSurroundings(seed: number) {
  const provider = await startProviderServer();
  // One viewing for each app: a place that nobody has given back is missed.
  const station = await startProviderServer({ hasStreamsToTry: true, account: { connectionLimit: 2 } });
  const cloud = await startCloudServer();
  cloud.signIn.consent = 'always';
  /** The backup as it was after each recovery. */
  const backups: string[] = [];
  let offer: readonly number[] = [];
  let hasOldBackup = false;

  return {
    cloudService: cloud.origin,
    get home(): Pick<Home, 'provider' | 'offer' | 'channel'> {
      return {
        provider: { id: 'siege', name: 'Siege', type: 'xtream', ...provider.accounts.xtream },
        offer,
        channel: station.addressOf('Transport stream'),
      };
    },
    /** The cloud has gone back to a former state, so that people have to choose. */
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

    offerFor(attack: number): readonly number[] {
      return [1, 2, 3].map((place) => 200 + Math.floor(chance(seed, attack, place) * 4_000));
    },
    misbehave(attack: number): void {
      offer = this.offerFor(attack);
      const [channels, movies, series] = offer;
      provider.setCatalogue({ channels, movies, series }, attack);
      provider.misbehave({ match: pick(LISTS, seed, attack, 4), ...pick(FAULTS, seed, attack, 5) });
      const request = pick(CLOUD_REQUESTS, seed, attack, 6);
      cloud.misbehave({ match: request, times: 2, ...pick(CLOUD_FAULTS, seed, attack, 7) });
      hasOldBackup = chance(seed, attack, 8) < 0.25;
      if (hasOldBackup) cloud.drive.change(BACKUP, pick(backups, seed, attack, 9));
    },

    close: () => Promise.all([provider.close(), station.close(), cloud.close()]),
  };
}
