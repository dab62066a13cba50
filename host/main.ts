import { join } from 'node:path';
import { version } from '../package.json';
import { PICTURE_PATH } from '../src/native/pictureAddress';
import { CONVERSION_FOLDER } from '../src/native/playerKit/conversionAddress';
import { createHostServices } from './createHostServices';
import { createLinks } from './device/createLinks';
import { createNetworkState } from './device/createNetworkState';
import { describeDevice, readWeatherServices } from './device/describeDevice';
import { createReserve } from './files/createReserve';
import { Pace } from './http/Pace';
import type { StartHost } from './launch/RunningHost';
import { findConverter } from './media/convert/findConverter.mjs';
import { MEDIA_FOLDER } from './media/createMediaRelay';
import { loadMediabunny } from './media/file/openFile';
import { createPictureHandler, PICTURE_LIMITS } from './pictures/createPictureHandler';
import { FolderCache } from './pictures/FolderCache';
import { createScriptThreads } from './scripts/createScriptThreads';
import { createPageDoor } from './server/createPageDoor';
import { startServer } from './server/startServer';
import { openPageUpdates } from './updates/openPageUpdates';

// Two to the libraries, for writing and for reading, and one to the guide.
const FIRST_SCREEN_CONNECTIONS = 3;

/** When the first screen is there, and nobody has chosen a film yet. */
const FIRST_FILM_MS = 4_000;

export const startHost: StartHost = async ({
  port,
  dataDirectory,
  pageDirectory,
  device,
  language,
  link,
  updates = null,
}) => {
  // Whatever is created from here on is for the owner of the data alone.
  process.umask(0o077);
  const pictures = new FolderCache(join(dataDirectory, 'pictures'), PICTURE_LIMITS);
  // On a full disk, the settings would not even open. Without the folder there is nothing to delete.
  await pictures.makeRoom().catch(() => {});
  const reserve = createReserve(dataDirectory);
  await reserve.useOnFullDisk().catch(() => {});
  const cloudService = process.env.VELMORA_CLOUD_SERVICE;
  const pace = new Pace();
  const services = createHostServices({
    dataDirectory,
    turns: pace,
    readyConnections: FIRST_SCREEN_CONNECTIONS,
    cloudService,
  });
  const page = await openPageUpdates({
    source: updates,
    folder: join(dataDirectory, 'pages'),
    builtIn: pageDirectory,
    runtimeVersion: version,
    httpClient: services.httpClient,
  });
  const { links, openLink } = createLinks(link);
  const showPicture = createPictureHandler({ cache: pictures, httpClient: services.httpClient });
  const deviceRecord = describeDevice(device, language, {
    cloudService,
    updateServer: updates?.server,
    weatherServices: readWeatherServices(process.env),
    // Without the converter there is no player kit.
    views: { VLPlayerKitView: { mpvAvailable: findConverter() !== null } },
  });
  const scripts = createScriptThreads({
    dataDirectory,
    device: deviceRecord,
    scriptDirectory: () => join(page.directory(), 'scripts'),
    databases: services.databases,
    turns: pace,
  });
  const door = createPageDoor({
    device: deviceRecord,
    services,
    scripts,
    links,
    networkState: createNetworkState(),
    pageUpdates: page.updates,
    editorDirectory: () => join(page.directory(), 'editor'),
  });
  try {
    await services.canSave;
    const server = await startServer({
      port,
      pageDirectory: page.directory,
      routes: {
        ...page.routes,
        [PICTURE_PATH]: showPicture,
        [MEDIA_FOLDER]: services.mediaRelay.answer,
        [CONVERSION_FOLDER]: services.converter.answer,
      },
      onPage: door,
    });
    setTimeout(() => {
      // The first film would wait for it a fifth of a second.
      loadMediabunny().catch(() => {});
      reserve.fill().catch(() => {});
    }, FIRST_FILM_MS).unref();
    return {
      origin: server.origin,
      newAddress: server.newOpeningAddress,
      openLink,
      async close() {
        await server.close();
        await scripts.close();
        await services.close();
      },
    };
  } catch (error) {
    await services.close();
    throw error;
  }
};
