import type { ProviderProfile } from '../../../src/core/providerProfile';
import { connectToHost } from '../../../src/native/host/connectToHost';
import { installNativeModules } from '../../../src/native/nativeModules';

const connection = await connectToHost(new WebSocket(`ws://${location.host}/`));
if (!connection) throw new Error('The host does not answer');
installNativeModules(connection.modules);
const { loadM3ULibrary } = await import('../../../src/providers/m3u/loadM3ULibrary');
const { loadXtreamLibrary } = await import('../../../src/providers/xtream/loadXtreamLibrary');

const usedMegabytes = () =>
  (performance as unknown as { memory: { usedJSHeapSize: number } }).memory.usedJSHeapSize / 1e6;

export interface LoadFigures {
  channels: number;
  took: number;
  /** The longest time for which the page could do nothing else. */
  longestHold: number;
  /** The most memory in use meanwhile, less what was in use before. */
  memory: number;
}

const measurements = {
  async load(profile: ProviderProfile): Promise<LoadFigures> {
    const before = usedMegabytes();
    let memory = 0;
    let longestHold = 0;
    let last = performance.now();
    const holdWatch = setInterval(() => {
      const now = performance.now();
      longestHold = Math.max(longestHold, now - last);
      last = now;
    });
    const watch = setInterval(() => {
      memory = Math.max(memory, usedMegabytes() - before);
    }, 50);
    const start = performance.now();
    const result =
      profile.type === 'm3u'
        ? await loadM3ULibrary(profile)
        : await loadXtreamLibrary({ profile, forceUpdate: true });
    const took = performance.now() - start;
    clearInterval(holdWatch);
    clearInterval(watch);
    if (!result || Object.keys(result.sectionErrors ?? {}).length > 0) {
      throw new Error(`The load failed: ${JSON.stringify(result?.sectionErrors)}`);
    }
    return { channels: result.counts.channels, took, longestHold, memory };
  },
};

export type Measurements = typeof measurements;
Object.assign(window, { measurements });
