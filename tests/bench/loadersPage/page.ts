/*
 * Runs inside the browser page: it connects to the host, installs the native modules over that
 * connection and then offers the loaders to the bench as the global `measurements`.
 */
import type { ProviderProfile } from '../../../src/core/providerProfile';
import { connectToHost } from '../../../src/native/host/connectToHost';
import { installNativeModules } from '../../../src/native/nativeModules';
import { type ThreadFigures, watchThread } from '../watchThread';

const connection = await connectToHost(new WebSocket(`ws://${location.host}/`));
if (!connection) throw new Error('The host does not answer');
installNativeModules(connection.modules);
/**
 * Imported dynamically because static imports are evaluated before the body of this module, which
 * would be before the native modules are installed.
 */
const { importLoaders } = await import('../../../src/imports/loaders');
const { loadM3ULibrary, loadXtreamLibrary } = importLoaders;

export interface LoadFigures extends ThreadFigures {
  channels: number;
  took: number;
}

const onIdentityMigration = async () => {};

const measurements = {
  /** With identities, a playlist also records what its items are known by, so that favourites can follow them. */
  async load(profile: ProviderProfile, withIdentities = false): Promise<LoadFigures> {
    // The watch encloses the clock, so starting and ending it adds nothing to `took`.
    const endWatch = watchThread();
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
    const figures = endWatch();
    // A load can also report failures by section without throwing; its time would then stand for
    // an incomplete library.
    if (!result || Object.keys(result.sectionErrors ?? {}).length > 0) {
      throw new Error(`The load failed: ${JSON.stringify(result?.sectionErrors)}`);
    }
    return { channels: result.counts.channels, took, ...figures };
  },
};

export type Measurements = typeof measurements;
// Comes last, so whoever finds the global can call it at once.
Object.assign(window, { measurements });
