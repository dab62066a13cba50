import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { ArchiveName } from '../media/archivesToTry';
import type { StreamName } from '../media/streamsToTry';
import { type AccountRules, ONE_VIEWER } from './AccountConnections';
import { AccountServer } from './AccountServer';
import { CatalogueToTry } from './CatalogueToTry';
import { Catalogue, type CatalogueSize } from './catalogue';
import { Firewall } from './Firewall';
import { HOSTILE_PICTURES, RESTLESS_PICTURES } from './hostilePictures';
import { LargePortal, type LargePortalOptions } from './LargePortal';
import { type Misbehaviour, Misbehaviours } from './misbehaviour';
import { forecast, places } from './outsideServices';
import { ProviderStreams } from './ProviderStreams';
import type { PanelKind } from './panels';
import { sendBackdrop, sendLogo, sendPoster } from './pictures';
import { type PlaylistForm, playlist, xmltv } from './playlist';
import { joinParts, sendJson, sendText } from './reply';
import { isSentOn } from './StreamTokens';
import { PORTAL_KINDS, type PortalKind } from './stalker/portalKinds';
import { StalkerPortal } from './stalker/StalkerPortal';
import { parseStreamAddress } from './streamAddress';
import type { Account } from './xtream';

const DAY_MS = 86_400_000;
const UNBEARABLE_PICTURES = [...HOSTILE_PICTURES, ...RESTLESS_PICTURES];
const TOKEN = 'evening+sun/2026';

/** Ten times as many as portals answer: nobody waits for them in a test. */
const PORTAL_REQUESTS_PER_SECOND = 200;

export interface ProviderServerOptions {
  port?: number;
  size?: Partial<CatalogueSize>;
  seed?: number;
  /** The server's clock; it decides which programmes the guide holds, and which addresses of playlists still play. */
  now?: () => number;
  /** Offers a channel or film for everything that players meet, good and bad. */
  hasStreamsToTry?: boolean;
  /** The playlist has channels in several qualities under one guide id, as most have. */
  sharesGuideIds?: boolean;
  /** Every second picture would hang the page if it came there. */
  hasHostilePictures?: boolean;
  /** Without it, the portal is the panel that most families have, unless VELMORA_PORTAL names another. */
  portal?: PortalKind;
  /** Portals answer 20; a test that does not ask for these gets more. */
  portalRequestsPerSecond?: number;
  /** Offers a second portal, with 80,000 films unless it says otherwise. */
  largePortal?: LargePortalOptions;
  /** Without it, everybody may watch as much as they like, unless VELMORA_VIEWERS is 1. */
  account?: Partial<AccountRules>;
  /** The program that answers the account: the old one, unless VELMORA_PANEL names the new one. */
  panel?: PanelKind;
  /** Refuses most of many requests at once, and answers nothing more to a household that asks without a rest. */
  isGuarded?: boolean;
  /** The account has a guide for many channels in one answer, which hardly any has. */
  hasBatchGuide?: boolean;
}

/** By default both programs get their turn with VELMORA_PANEL. */
const usualPanel = (): PanelKind => (process.env.VELMORA_PANEL === 'new' ? 'new' : 'old');

function usualPortal(): PortalKind {
  const named = process.env.VELMORA_PORTAL || 'old panel';
  const kind = PORTAL_KINDS.find((each) => each === named);
  if (!kind) throw new Error(`VELMORA_PORTAL is none of: ${PORTAL_KINDS.join(', ')}`);
  return kind;
}

export interface SeenRequest {
  method: string;
  /** Path and query. */
  path: string;
  headers: IncomingMessage['headers'];
}

export type ProviderServer = Awaited<ReturnType<typeof startProviderServer>>;

/**
 * One server that speaks what providers speak: the Xtream Codes player API, a Stalker portal, playlists with a
 * guide, and share links. It runs on loopback only.
 */
export async function startProviderServer(options: ProviderServerOptions = {}) {
  const now = options.now ?? Date.now;
  const account: Account = {
    status: 'Active',
    username: 'anna',
    password: 'blue kettle',
    expiresAt: Math.floor(now() / 1000) + 300 * 86_400,
  };
  const macAddress = '00:1A:79:12:34:56';
  const requests: SeenRequest[] = [];
  const sentOn: SeenRequest[] = [];
  const bodies = new Map<string, Buffer>();
  const streams = new ProviderStreams();
  Object.assign(streams.account, options.account ?? (process.env.VELMORA_VIEWERS === '1' && ONE_VIEWER));
  const misbehaviours = new Misbehaviours();
  let catalogue = createCatalogue(options.size);
  let streamAddress = '';
  let form: PlaylistForm = { sharesGuideIds: options.sharesGuideIds };
  const firewall = new Firewall();

  function createCatalogue(size: Partial<CatalogueSize> = {}, seed = options.seed): Catalogue {
    const whole = { channels: 240, movies: 360, series: 90, ...size };
    return options.hasStreamsToTry ? new CatalogueToTry(whole, seed) : new Catalogue(whole, seed);
  }

  const server = createServer((request, response) => {
    answer(request, response).catch((error) => {
      if (!response.headersSent) sendText(response, String(error), 'text/plain', 500);
      else response.destroy();
    });
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(options.port ?? 0, '127.0.0.1', resolve);
  });
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  streamAddress = `${origin}/media`;
  const household = { macAddress, origin, streams, firewall, now };
  const portal = new StalkerPortal({
    ...household,
    catalogue,
    kind: options.portal ?? usualPortal(),
    requestsPerSecond: options.portalRequestsPerSecond ?? PORTAL_REQUESTS_PER_SECOND,
  });
  const largePortal =
    options.largePortal &&
    new LargePortal(
      { kind: portal.kind, ...catalogue.size, movies: 80_000, ...options.largePortal },
      { ...household, folder: '/large' },
    );

  /** Addresses in playlists play until midnight. */
  const tokenOfToday = () => `day-${Math.floor(now() / DAY_MS)}`;

  /** Long lists are written once for each address: their readers are to wait for nothing but the network. */
  function writeList(request: IncomingMessage, parts: () => Iterable<string>): Buffer {
    // The guide has the same address every day.
    const key = `${request.url} ${tokenOfToday()}`;
    const body = bodies.get(key) ?? joinParts(parts());
    bodies.set(key, body);
    return body;
  }

  function sendList(
    request: IncomingMessage,
    response: ServerResponse,
    type: string,
    parts: () => Iterable<string>,
  ): void {
    const body = writeList(request, parts);
    response.writeHead(200, { 'Content-Type': type, 'Content-Length': body.length });
    response.end(request.method === 'HEAD' ? undefined : body);
  }

  const panel = options.panel ?? usualPanel();
  const accountServer = new AccountServer(
    {
      panel,
      isGuarded: options.isGuarded,
      hasBatchGuide: options.hasBatchGuide,
      account,
      origin,
      token: TOKEN,
      catalogue: () => catalogue,
      streams,
      firewall,
      now,
    },
    writeList,
  );

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = new URL(request.url ?? '/', origin);
    const query = url.searchParams;
    const seen = { method: request.method ?? '', path: request.url ?? '', headers: request.headers };
    (isSentOn(url) ? sentOn : requests).push(seen);

    if (firewall.isClosed) return sendText(response, '', 'text/html', 403);
    if (await misbehaviours.meet(request, response)) return;
    if (await portal.answer(request, response, url)) return;
    if (await largePortal?.answer(request, response, url)) return;

    // The original portal names only the file of a logo, which lies there.
    const path = url.pathname.replace('/stalker_portal/misc/logos/320/', '/logo/');
    const picture = /^\/(logo|poster|backdrop)\/(?:The%20Film%20)?(\d+)\.svg$/.exec(path);
    if (picture) {
      const id = Number(picture[2]);
      if (options.hasHostilePictures && id % 2 === 0)
        return void response.end(UNBEARABLE_PICTURES[(id / 2) % UNBEARABLE_PICTURES.length]);
      if (picture[1] === 'logo') sendLogo(response, catalogue.channel(id - 1001).name, id);
      else if (picture[1] === 'backdrop') sendBackdrop(response, id);
      else
        sendPoster(
          response,
          (id > 900_000 ? catalogue.series(id - 900_001) : catalogue.movie(id - 500_001)).name,
          id,
        );
      return;
    }

    if (await accountServer.answer(request, response, url)) return;

    const address = parseStreamAddress(url);
    const entry = address && catalogue.entry(address.id);
    if (address && entry) {
      const isOld = query.has('token') && query.get('token') !== tokenOfToday();
      if (isOld) return sendText(response, 'Forbidden', 'text/plain', 403);
      return streams.answer(request, response, entry, address);
    }

    switch (url.pathname) {
      case '/get.php':
      case '/playlist.m3u': {
        if (url.pathname === '/get.php' && query.get('token') !== TOKEN)
          return sendText(response, '', 'text/plain', 403);
        return sendList(request, response, 'audio/x-mpegurl', () =>
          playlist(catalogue, origin, (file) => `${streamAddress}/${file}?token=${tokenOfToday()}`, form),
        );
      }
      case '/guide.xml': {
        // The whole guide changes at midnight only, as a provider's does.
        const today = Math.floor(now() / DAY_MS) * DAY_MS;
        const etag = `"guide-${today}-${catalogue.seed}-${catalogue.size.channels}"`;
        if (request.headers['if-none-match'] === etag)
          return void response.writeHead(304, { ETag: etag }).end();
        response.setHeader('ETag', etag);
        return sendList(request, response, 'application/xml', () =>
          xmltv(catalogue, today - DAY_MS, today + 3 * DAY_MS),
        );
      }
      case '/share/summer': {
        const target = `/get.php?token=${encodeURIComponent(TOKEN)}&type=m3u_plus`;
        return void response.writeHead(302, { Location: target }).end();
      }
      case '/weatherapi/locationforecast/2.0/compact':
        return sendJson(response, forecast(now()));
      case '/api/':
        return sendJson(response, places(query.get('q') ?? '', request.headers['accept-language']));
      default:
        if (url.pathname.startsWith('/share/')) {
          return sendText(response, 'Share link not found or expired', 'text/plain', 404);
        }
        return sendText(response, 'Not found', 'text/plain', 404);
    }
  }

  function find(name: StreamName | ArchiveName) {
    if (!(catalogue instanceof CatalogueToTry)) throw new Error('The provider has no streams to try');
    return catalogue.find(name);
  }

  const login = `username=${account.username}&password=${encodeURIComponent(account.password)}`;
  return {
    origin,
    panel,
    /** Every request so far, the newest last. */
    requests,
    /** Those to which a redirect has led. */
    sentOn,
    streams,
    portal,
    largePortal,
    /** How often the home was locked out, and whether it is. */
    firewall,
    accounts: {
      xtream: { url: origin, username: account.username, password: account.password },
      stalker: { url: portal.address, macAddress },
      largePortal: { url: largePortal?.address ?? '', macAddress },
      m3u: { url: `${origin}/playlist.m3u`, epgUrl: `${origin}/guide.xml` },
      /** The playlist of the same account. */
      link: {
        url: `${origin}/get.php?${login}&type=m3u_plus&output=ts`,
        epgUrl: `${origin}/xmltv.php?${login}`,
      },
      linkvane: { url: `${origin}/share/summer` },
    },
    get catalogue() {
      return catalogue;
    },
    /** Of a stream to try. */
    idOf: (name: StreamName | ArchiveName) => find(name).id,
    /** The address of a stream to try, as the playlist has it. */
    addressOf(name: StreamName): string {
      const { section, id, extension } = find(name);
      return `${origin}/media/${section}/${id}${extension && `.${extension}`}`;
    },
    /** Past minutes of the first channel, as playlists lead to them: their server sends any part. */
    pastAddress(minutes: number): string {
      const start = Date.UTC(2026, 0, 1, 15) / 1000;
      return `${origin}/media/live/${catalogue.channel(0).id}.ts?utc=${start}&lutc=${start + minutes * 60}`;
    },
    /** The provider changes its offer. */
    setCatalogue(size: Partial<CatalogueSize>, seed?: number): void {
      catalogue = createCatalogue(size, seed);
      portal.offer(catalogue);
      bodies.clear();
    },
    /** From now on the playlist leads there: to another server, or to a folder of this one below "/media". */
    moveStreams(address: string): void {
      streamAddress = address;
      bodies.clear();
    },
    /** The provider puts its playlist in order. */
    changePlaylist(change: PlaylistForm): void {
      form = { ...form, ...change };
      bodies.clear();
    },
    misbehave(...added: Misbehaviour[]): void {
      misbehaviours.add(added);
    },
    behave(): void {
      misbehaviours.clear();
    },
    /** The account has run out, or is good again. */
    setAccountStatus(status: Account['status']): void {
      account.status = status;
    },
    async close(): Promise<void> {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}
