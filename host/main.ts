import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createHostServices } from './createHostModules';
import { createLinks } from './device/createLinks';
import { createNetworkState } from './device/createNetworkState';
import { describeDevice } from './device/describeDevice';
import { createPictureHandler } from './pictures/createPictureHandler';
import { createPageDoor } from './server/createPageDoor';
import { readSecret } from './server/readSecret';
import { startServer } from './server/startServer';

export interface HostOptions {
  /** 0 takes any free port. */
  port: number;
  dataDirectory: string;
  device: 'tv' | 'phone';
  /** Stands for the language of the system; null takes that. */
  language: string | null;
  /** The link that the app was started with. */
  link?: string | null;
  pageDirectory?: string;
  warn?(message: string): void;
}

export interface RunningHost {
  port: number;
  /** Opens the app in a browser and makes it known to the host; keep it to the owner of the data. */
  openingAddress: string;
  /** Hands a link to the app, now or when its page is there. */
  deliverLink(link: string): void;
  close(): Promise<void>;
}

// The bundle lies in build/host, the page beside it.
const BUILT_PAGE = fileURLToPath(new URL('../page', import.meta.url));

/** Rejects with the system's error: "EADDRINUSE" for a port that is taken, "EACCES" for a folder out of reach. */
export async function startHost({
  port,
  dataDirectory,
  device,
  language,
  link = null,
  pageDirectory = BUILT_PAGE,
  warn,
}: HostOptions): Promise<RunningHost> {
  // Whatever is created from here on is for the owner of the data alone.
  process.umask(0o077);
  const secret = await readSecret(dataDirectory);
  const services = createHostServices({ dataDirectory, warn });
  const { links, deliverLink } = createLinks(link);
  const showPicture = createPictureHandler({
    directory: join(dataDirectory, 'pictures'),
    httpClient: services.httpClient,
  });
  const door = createPageDoor({
    device: describeDevice(device, language),
    services,
    links,
    networkState: createNetworkState(),
  });
  try {
    const server = await startServer({
      port,
      secret,
      pageDirectory,
      routes: { '/picture': showPicture },
      onPage: door,
    });
    return {
      port: server.port,
      openingAddress: server.openingAddress,
      deliverLink,
      async close() {
        await server.close();
        await services.close();
      },
    };
  } catch (error) {
    await services.close();
    throw error;
  }
}
