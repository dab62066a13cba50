import { googleDriveAuth } from '../../src/native/googleDriveAuth';
import { until } from '../openIptvState';
import { findRemains } from './findRemains';
import type { Report } from './household';
import type { Home } from './Possession';
import { possessions } from './possessions';

const PAUSE_MS = 20;

/** What one device has for itself, or all of a household alike. */
export type Whose = 'own' | 'shared';

const namesOf = (isShared: boolean) =>
  Object.keys(possessions).filter((name) => isShared === Boolean(possessions[name]?.isShared));
const NAMES: Record<Whose, string[]> = { own: namesOf(false), shared: namesOf(true) };

/** What the besieger may ask a household for. */
export function createSteps(home: Home, tell: (report: Report) => Promise<void>) {
  const { operations, published } = home.state.sync;
  let pairing = '';

  const tellThat = (kind: Report['kind'], name: string, value: string[]) =>
    tell({ kind, possession: name, isShared: NAMES.shared.includes(name), value });
  const tellWhatMayCome = (name: string) =>
    possessions[name]!.mayBecome?.(home).map((value) => tellThat('wants', name, value));

  async function tellOf(name: string): Promise<void> {
    await Promise.all([
      tellThat('has', name, await possessions[name]!.read(home)),
      ...(tellWhatMayCome(name) ?? []),
    ]);
  }

  async function goOn(work: () => Promise<unknown>): Promise<never> {
    for (;;) {
      await work();
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    }
  }

  return {
    async look(whose: Whose[]): Promise<void> {
      for (const name of whose.flatMap((each) => NAMES[each])) await tellOf(name);
    },

    /** All at once, each as fast as the app answers, until somebody ends it. */
    async change(offer: Home['offers'][0], whose: Whose[]): Promise<void> {
      home.offers = [offer, ...home.offers.slice(0, 1)];
      for (const name of whose.flatMap((each) => NAMES[each])) {
        tellWhatMayCome(name);
        const announce = (value: string[]) => tellThat('wants', name, value);
        void goOn(async () => {
          await possessions[name]!.change(home, announce);
          await tellOf(name);
        });
      }
      void goOn(operations.syncProviderClouds);
    },

    async createBackup(): Promise<void> {
      await home.state.profiles.addProfile(home.provider);
      // Which provider is open belongs to what both have.
      await home.state.loadProfile(home.provider);
      await googleDriveAuth?.authorize(true);
      const { status } = await operations.enableProviderSync();
      if (status !== 'uploaded') throw new Error(status);
    },

    /** A provider like the one at home, with all that belongs to it, and a favourite. */
    async addGuest(id: string): Promise<void> {
      const guest = { ...home.provider, id, name: id };
      await home.state.profiles.addProfile(guest);
      await home.state.loadProfile(guest);
      await home.state.collections.addFavorite({ id: `${id}:movie:1`, type: 'vod', name: id, addedAt: 1 });
    },
    removeGuest: (id: string) => home.state.profiles.removeProfile(id),
    findRemains: (id: string) => findRemains(home.state, id),

    async showPairingCode(): Promise<string> {
      await googleDriveAuth?.authorize(true);
      const shown = await operations.beginProviderSyncPairing();
      if (shown.status !== 'pairingCode') throw new Error(JSON.stringify(shown));
      pairing = shown.sessionId;
      return shown.code;
    },
    takePairingCode: (code: string) => operations.approveProviderSyncPairing(code),
    finishPairing: () => operations.completeProviderSyncPairing(pairing),

    /**
     * Does what the screen offers until this device and the cloud have the same. Of two versions, the person keeps one.
     * Gives what the screen said on the way.
     */
    async getInStep(keeps: 'own' | 'cloud'): Promise<string[]> {
      const went: string[] = [];
      while (went.length < 12) {
        await until(published, ({ isProviderSyncing }) => !isProviderSyncing);
        await operations.checkProviderSyncCloud();
        const { kind } = published.get().providerSyncState?.status ?? { kind: 'none' };
        went.push(kind);
        if (kind === 'pendingCommit') await operations.resumeProviderSyncRecovery();
        else if (kind === 'conflict') {
          // The first has the name of a hook, which it is not.
          const { useProviderSyncCloud: takeClouds, replaceProviderSyncCloud: giveOwn } = operations;
          await (keeps === 'own' ? giveOwn() : takeClouds());
        } else if ((await operations.syncProviderClouds()).status === 'upToDate') return went;
      }
      throw new Error(`No way out of ${went.join(', ')}`);
    },
  };
}
