import type { UpdateSource } from '../../release.mjs';
import type { HttpClient } from '../../src/native/httpClient';
import type { PageUpdates } from '../../src/native/scriptUpdates';
import { inCallOrder } from '../inCallOrder';
import { leadBackFromBlack } from './leadBackFromBlack';
import { ServedPage, type ServedPageOptions } from './ServedPage';
import { MOST_ARCHIVE_BYTES, type UpdateManifest, unpackUpdate } from './updateArchive.mjs';

const MOST_MANIFEST_BYTES = 65_536;

export interface PageUpdatesOptions extends Omit<ServedPageOptions, 'builtInCreatedAt'> {
  source: UpdateSource | null;
  httpClient: Pick<HttpClient, 'getBytes'>;
}

/** Finds the page to serve, and lets it replace itself with a newer one of the update server. */
export async function openPageUpdates({ source, httpClient, ...options }: PageUpdatesOptions): Promise<{
  directory(): string;
  /** What the server answers by itself. */
  routes: ReturnType<typeof leadBackFromBlack>;
  updates: PageUpdates | null;
}> {
  const { builtIn, runtimeVersion } = options;
  if (!source) return { directory: () => builtIn, routes: {}, updates: null };
  // Where the maker has named no time, each update is newer.
  const builtInCreatedAt = Date.parse(source.releasedAt) || 0;
  const page = await ServedPage.open({ ...options, builtInCreatedAt });
  const inOrder = inCallOrder();
  const manifestAddress = new URL('/redizevodeziz/updates/manifest', source.server);
  manifestAddress.searchParams.set('runtimeVersion', runtimeVersion);

  async function download(address: URL, mostBytes: number): Promise<Uint8Array> {
    const { status, body } = await httpClient.getBytes(address.href, {
      headers: { 'cache-control': 'no-cache' },
      signal: new AbortController().signal,
      onHeaders() {},
      onBytes(received) {
        if (received > mostBytes) throw new Error('The update is too large');
      },
    });
    if (status !== 200) throw new Error(`The update server answered with status ${status}`);
    return body;
  }

  async function readManifest(): Promise<UpdateManifest> {
    return JSON.parse(new TextDecoder().decode(await download(manifestAddress, MOST_MANIFEST_BYTES)));
  }

  const isWanted = (update: { runtimeVersion: string; createdAt: number }) =>
    update.runtimeVersion === runtimeVersion && update.createdAt > page.createdAt;

  return {
    directory: () => page.directory,
    routes: leadBackFromBlack(page),
    updates: {
      isEnabled: true,
      runtimeVersion,
      setExtraParam: async (name, value) => manifestAddress.searchParams.set(name, value),
      async check() {
        const manifest = await readManifest();
        // Who has just installed the app has this very page.
        return { isAvailable: isWanted(manifest) && manifest.start !== page.start };
      },
      fetch: () =>
        inOrder(async () => {
          const { archive } = await readManifest();
          const bytes = await download(new URL(archive, manifestAddress), MOST_ARCHIVE_BYTES);
          const update = await unpackUpdate(bytes, source.publicKey);
          // The manifest may have named an old archive, which still is signed: nobody may bring its faults back.
          if (!isWanted(update)) throw new Error('The update is not for this version of the app');
          await page.unpack(update);
        }),
      serveFetched: async () => page.serveUnpacked(),
      reportFirstScreen: () => inOrder(() => page.keep()),
    },
  };
}
