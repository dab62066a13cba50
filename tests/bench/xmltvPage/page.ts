/*
 * Times one guide import in a page that gets its native modules from a host over a WebSocket, and
 * leaves the measurement on `window` for callers outside this module.
 */
import { connectToHost } from '../../../src/native/host/connectToHost';
import { installNativeModules } from '../../../src/native/nativeModules';
import { type ThreadFigures, watchThread } from '../watchThread';

const connection = await connectToHost(new WebSocket(`ws://${location.host}/`));
if (!connection) throw new Error('The host does not answer');
installNativeModules(connection.modules);
/**
 * Imported only here, because a static import would run the loaders before the native modules are
 * installed.
 */
const { importLoaders } = await import('../../../src/imports/loaders');

export interface ImportFigures extends ThreadFigures {
  took: number;
}

const measurements = {
  async importGuide(url: string): Promise<ImportFigures> {
    const endWatch = watchThread();
    const start = performance.now();
    const { status } = await importLoaders.loadIptvEpg({
      profile: { id: 'provider', name: 'Provider', type: 'm3u', url: 'http://127.0.0.1/' },
      channels: [],
      additionalEpgUrls: [url],
      forceUpdate: true,
    });
    // Any other status throws, so figures exist only for an import that has loaded.
    if (status !== 'loaded') throw new Error(`The guide is ${status}`);
    return { ...endWatch(), took: performance.now() - start };
  },
};

Object.assign(window, { measurements });
