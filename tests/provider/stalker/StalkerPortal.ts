import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Catalogue } from '../catalogue';
import { Firewall } from '../Firewall';
import type { ProviderStreams } from '../ProviderStreams';
import { RequestPace } from '../RequestPace';
import { sendText } from '../reply';
import { parseStreamAddress } from '../streamAddress';
import { createLink } from './createLink';
import { PortalGuide } from './PortalGuide';
import { PortalLinks } from './PortalLinks';
import { type PortalChoices, PortalLists } from './PortalLists';
import { type Asker, PORTAL_SESSIONS, type PortalReply, type PortalSessions } from './PortalSessions';
import { PORTAL_FACTS, type PortalKind } from './portalKinds';

export interface PortalOptions {
  kind: PortalKind;
  catalogue: Catalogue;
  macAddress: string;
  origin: string;
  streams: ProviderStreams;
  firewall?: Firewall;
  /** Its own place on the server, such as "/large". */
  folder?: string;
  /** Real panels answer 20, all others wait or are refused. */
  requestsPerSecond?: number;
  now?: () => number;
}

const GUIDE_OFFER = { version: 1, max_channels: 100, max_window_hours: 48 };

/** A portal of set-top boxes, as unkind as those that families have. */
export class StalkerPortal implements PortalChoices {
  listsAddresses = false;
  hasAdvertising = false;
  /** Gives the guide of those channels that are asked for. No portal is known that does. */
  offersGuideOfChannels = false;
  hasExpired = false;
  isDeviceLocked = false;
  /** How often a device has signed in, which costs the one before its session. */
  signIns = 0;
  readonly kind: PortalKind;
  readonly firewall: Firewall;
  /** What people type. */
  readonly address: string;
  readonly macAddress: string;
  readonly #facts;
  readonly #folder: string;
  readonly #links: PortalLinks;
  readonly #origin: string;
  readonly #pace: RequestPace;
  readonly #sessions: PortalSessions;
  readonly #streams: ProviderStreams;
  readonly #now: () => number;
  #lists!: PortalLists;
  #guide!: PortalGuide;

  constructor(options: PortalOptions) {
    const { kind, catalogue, macAddress, origin, streams, folder = '', now = Date.now } = options;
    this.kind = kind;
    this.macAddress = macAddress;
    this.firewall = options.firewall ?? new Firewall();
    this.#facts = PORTAL_FACTS[kind];
    this.#folder = folder;
    this.address = origin + folder + this.#facts.page;
    this.#links = new PortalLinks(kind, now);
    this.#origin = origin;
    this.#pace = new RequestPace(options.requestsPerSecond ?? 20, this.#facts.waitingRoom);
    this.#streams = streams;
    this.#now = now;
    this.#sessions = new PORTAL_SESSIONS[kind](this);
    this.offer(catalogue);
  }

  /** From now on. */
  offer(catalogue: Catalogue): void {
    this.#lists = new PortalLists(this.kind, catalogue, this.#origin, this);
    this.#guide = new PortalGuide(this.kind, catalogue);
  }

  onSignIn(): void {
    this.signIns += 1;
    if (this.kind !== 'original portal') this.#links.end();
  }

  /** The number of what plays at an address, and nothing where nothing does. */
  streamAt(address: string): number | undefined {
    const url = new URL(address);
    if (this.#hasOldPassword(url)) return undefined;
    const link = this.#links.find(url) ?? parseStreamAddress(url);
    return link && link !== 'dead' ? link.id : undefined;
  }

  #hasOldPassword({ searchParams }: URL): boolean {
    return Number(searchParams.get('changing_password') ?? this.signIns) !== this.signIns;
  }

  /** Another television comes with the same MAC address, and has the session from now on. */
  signInElsewhere(): void {
    this.#sessions.takeOver();
  }

  /** The operator lets another device come with the MAC address, and everybody in again. */
  forgetDevice(): void {
    this.#sessions.forgetDevice();
    this.firewall.open();
  }

  /** False for an address that is not the portal's. */
  async answer(request: IncomingMessage, response: ServerResponse, url: URL): Promise<boolean> {
    if (await this.#play(request, response, url)) return true;
    const { endpoints, contentType } = this.#facts;
    if (!endpoints.some((endpoint) => url.pathname === this.#folder + endpoint)) return false;
    if (!(await this.#pace.admit())) {
      sendText(response, '', 'text/html', 503);
      return true;
    }
    const reply = this.reply(request, url.searchParams);
    if (reply === 404) sendText(response, '', 'text/html', 404);
    else if (typeof reply === 'string') sendText(response, reply, 'text/html');
    else sendText(response, JSON.stringify(reply), contentType);
    return true;
  }

  async #play(request: IncomingMessage, response: ServerResponse, url: URL): Promise<boolean> {
    const link = this.#hasOldPassword(url) ? 'dead' : this.#links.open(url);
    if (!link) return false;
    if (link === 'dead') {
      const { status, isAttack } = this.#facts.deadLink;
      if (isAttack) this.firewall.countAttack();
      sendText(response, '', 'text/html', status);
    } else if ('leadsTo' in link) {
      response.writeHead(302, { Location: this.#origin + link.leadsTo }).end();
    } else {
      const { id, entry, folder, part } = link;
      await this.#streams.answer(request, response, entry, { id, ending: entry.extension, part, folder });
    }
    return true;
  }

  reply(request: IncomingMessage, query: URLSearchParams): PortalReply {
    const { headers } = request;
    const cookies = new Map(
      (headers.cookie ?? '').split(/; */).map((cookie) => {
        const [name = '', value = ''] = cookie.split('=');
        return [name, decodeURIComponent(value)];
      }),
    );
    const named = this.kind === 'original portal' ? null : query.get('mac');
    const asker = {
      macAddress: named ?? cookies.get('mac') ?? '',
      token: /^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1] ?? '',
    };
    const reply = this.#answerDevice(asker, query, cookies.get('timezone') ?? '');
    const isWhole = typeof reply !== 'object' || this.kind !== 'original portal';
    return isWhole ? reply : { ...reply, text: 'generated in: 0.01s; query counter: 7' };
  }

  #answerDevice(asker: Asker, query: URLSearchParams, timeZone: string): PortalReply {
    const action = query.get('action') ?? '';
    const type = query.get('type') ?? '';
    if (action === 'handshake') return this.#sessions.handshake(asker, query);
    if (action === 'get_profile') {
      const reply = this.#sessions.profile(asker, query);
      if (this.offersGuideOfChannels && typeof reply === 'object' && 'js' in reply)
        return { js: { ...(reply.js as object), epg_bulk: GUIDE_OFFER } };
      return reply;
    }
    const refusal = this.#sessions.refuse(asker);
    if (refusal !== undefined) return refusal;
    if (action === 'create_link') {
      const { kind, hasAdvertising } = this;
      const { catalogue } = this.#lists;
      const links = this.#links;
      const request = { kind, catalogue, links, hasAdvertising, origin: this.#origin };
      return createLink(request, query) ?? this.#facts.unknownAction;
    }
    const js = this.#tell(action, type, query, timeZone);
    return js ? { js } : this.#facts.unknownAction;
  }

  #tell(action: string, type: string, query: URLSearchParams, timeZone: string): unknown {
    const channelIds = this.offersGuideOfChannels && query.get('channel_ids')?.split(',');
    if (action === 'get_epg_info' && channelIds) {
      const [start = 0, end = 0] = ['start_timestamp', 'stop_timestamp'].map(
        (name) => Number(query.get(name)) * 1000,
      );
      return { data: this.#guide.ofChannels(channelIds, start, end) };
    }
    switch (`${type} ${action}`) {
      case 'itv get_genres':
      case 'vod get_categories':
      case 'series get_categories':
        return this.#lists.categories(type);
      case 'itv get_all_channels':
        return this.#lists.allChannels();
      case 'watchdog get_events':
        return { data: { msgs: 0, additional_services_on: '1' } };
      default:
        return action === 'get_ordered_list'
          ? this.#lists.page(type, query)
          : this.#guide.reply(action, query, timeZone, this.#now());
    }
  }
}
