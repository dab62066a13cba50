import type { ProviderProfile } from '../../../src/core/providerProfile';
import { connectToHost } from '../../../src/native/host/connectToHost';
import { installNativeModules } from '../../../src/native/nativeModules';
import { type ThreadFigures, watchThread } from '../watchThread';

const connection = await connectToHost(new WebSocket(`ws://${location.host}/`));
if (!connection) throw new Error('The host does not answer');
installNativeModules(connection.modules);
const { importLoaders } = await import('../../../src/imports/loaders');
const { loadM3ULibrary, loadXtreamLibrary } = importLoaders;

export interface LoadFigures extends ThreadFigures {
  channels: number;
  took: number;
  /** How long the one parse of a reply that is read whole took; `longestHold` is the longest beside it. */
  wholeParse: number;
}

/** Shorter texts are frames of the host. */
const WHOLE_REPLY_CHARACTERS = 4_000_000;

const onIdentityMigration = async () => {};

const measurements = {
  /** With identities, a playlist also records what its items are known by, so that favourites can follow them. */
  async load(profile: ProviderProfile, withIdentities = false): Promise<LoadFigures> {
    const endMemoryWatch = watchThread();
    let endHoldWatch = watchThread();
    let longestHold = 0;
    let wholeParse = 0;
    const parse = JSON.parse;
    JSON.parse = (text, reviver) => {
      if (text.length < WHOLE_REPLY_CHARACTERS) return parse(text, reviver);
      longestHold = Math.max(longestHold, endHoldWatch().longestHold);
      const start = performance.now();
      const value = parse(text, reviver);
      wholeParse = Math.max(wholeParse, performance.now() - start);
      endHoldWatch = watchThread();
      return value;
    };
    const start = performance.now();
    const result =
      profile.type === 'm3u'
        ? await loadM3ULibrary(profile, {
            forceUpdate: true,
            identityMigrationEnabled: withIdentities,
            onIdentityMigration,
          })
        : await loadXtreamLibrary({ profile, forceUpdate: true });
    const took = performance.now() - start;
    JSON.parse = parse;
    longestHold = Math.max(longestHold, endHoldWatch().longestHold);
    const { memory } = endMemoryWatch();
    if (!result || Object.keys(result.sectionErrors ?? {}).length > 0) {
      throw new Error(`The load failed: ${JSON.stringify(result?.sectionErrors)}`);
    }
    return { channels: result.counts.channels, took, longestHold, memory, wholeParse };
  },
};

export type Measurements = typeof measurements;
Object.assign(window, { measurements });
