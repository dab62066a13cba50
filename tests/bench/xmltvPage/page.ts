import { connectToHost } from '../../../src/native/host/connectToHost';
import { installNativeModules } from '../../../src/native/nativeModules';
import { type ThreadFigures, watchThread } from '../watchThread';

const connection = await connectToHost(new WebSocket(`ws://${location.host}/`));
if (!connection) throw new Error('The host does not answer');
installNativeModules(connection.modules);
const { httpClient } = await import('../../../src/native/httpClient');
const { importXmltvStreamToEpgDatabase } = await import(
  '../../../src/epg/xmltv/importXmltvStreamToEpgDatabase'
);
const { getEpgWriteDatabase } = await import('../../../src/library/guide/epgDatabase');
const { publishProviderEpgSources } = await import('../../../src/library/guide/epgSourcePublication');

/** Every row and index entry repeats it; sources are named by the hash of their address. */
const SOURCE = `xmltv-source:provider:${'a1'.repeat(32)}`;

export interface ImportFigures extends ThreadFigures {
  programmes: number;
  took: number;
}

const measurements = {
  async importGuide(url: string): Promise<ImportFigures> {
    const db = await getEpgWriteDatabase();
    const endWatch = watchThread();
    const start = performance.now();
    const { body } = await httpClient.request(url);
    if (!body) throw new Error('The server sent no document');
    const stats = await importXmltvStreamToEpgDatabase({
      db,
      providerId: SOURCE,
      stream: body,
      channels: [],
    });
    await publishProviderEpgSources(db, 'provider', [SOURCE]);
    const took = performance.now() - start;
    await db.close();
    return { ...endWatch(), programmes: stats.importedPrograms, took };
  },
};

Object.assign(window, { measurements });
