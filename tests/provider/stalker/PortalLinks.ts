import { randomBytes } from 'node:crypto';
import type { CatalogueEntry } from '../catalogue';
import { PORTAL_FACTS, type PortalKind } from './portalKinds';

interface PortalLink {
  id: number;
  entry: CatalogueEntry;
  /** As the portal's clock shows. */
  endsAt: number;
  hasStarted: boolean;
  /** Leads on to an address that outlives the next sign-in. */
  leadsOn: boolean;
}

/** What lies behind an address that the portal has given: a stream, or a part of it, another address, or nothing more. */
export type OpenedLink =
  { id: number; entry: CatalogueEntry; folder: string; part: string } | { leadsTo: string } | 'dead';

/** So many seconds, the address behind the first one can be opened. */
const SECOND_ADDRESS = { channel: 5, film: 60 };

const ADDRESSES: Record<PortalKind, (id: number, entry: CatalogueEntry, token: string) => string> = {
  'old panel': (id, { kind, extension }, token) =>
    `${kind === 'film' ? `/movie/anna/x1/${id}.${extension}` : `/anna/x1/${id}`}?play_token=${token}`,
  'new panel': (_id, _entry, token) => `/play/${token}`,
  'original portal': (id, { kind }, token) => `/${kind === 'film' ? 'storage' : 'ch'}/${token}/${id}`,
};

/** The addresses at which the streams of a portal play, each for a while. */
export class PortalLinks {
  readonly #links = new Map<string, PortalLink | 'dead'>();
  readonly #facts;

  constructor(
    readonly kind: PortalKind,
    readonly now: () => number,
  ) {
    this.#facts = PORTAL_FACTS[kind];
  }

  create(id: number, entry: CatalogueEntry): string {
    if (this.#facts.hasOneLink) this.end();
    const { channelLink, filmLink } = this.#facts;
    const seconds = entry.kind === 'channel' ? channelLink : filmLink;
    const token = this.#remember(id, entry, seconds, this.kind === 'new panel');
    return ADDRESSES[this.kind](id, entry, token);
  }

  /** After the next sign-in, or the next link. What plays goes on until it is cut. */
  end(): void {
    for (const [token, link] of this.#links)
      if (link !== 'dead' && (link.leadsOn || this.kind !== 'new panel')) this.#links.set(token, 'dead');
  }

  #tokenOf({ pathname, searchParams }: URL): string {
    const places = [...pathname.split('/'), searchParams.get('play_token') ?? ''];
    return places.find((text) => this.#links.has(text)) ?? '';
  }

  find = (url: URL) => this.#links.get(this.#tokenOf(url));

  /** Nothing for addresses that are not the portal's. */
  open(url: URL): OpenedLink | undefined {
    const token = this.#tokenOf(url);
    const places = url.pathname.split('/');
    const link = this.#links.get(token);
    if (!link || link === 'dead') return link;
    const { id, entry, leadsOn } = link;
    const isInPieces = entry.extension === 'm3u8';
    const mayGoOn = link.hasStarted && (isInPieces || this.kind === 'new panel');
    if (this.now() > link.endsAt && !mayGoOn) return 'dead';
    link.hasStarted = true;
    if (leadsOn) {
      const next = this.#remember(id, entry, SECOND_ADDRESS[entry.kind], false);
      return { leadsTo: `/${entry.kind === 'film' ? 'vauth' : 'auth'}/${next}` };
    }
    const part =
      isInPieces && places.includes(token) ? places.slice(places.indexOf(token) + 1).join('/') : '';
    return { id, entry, folder: `${token}/`, part: part === String(id) ? '' : part };
  }

  #remember(id: number, entry: CatalogueEntry, seconds: number, leadsOn: boolean): string {
    const token = randomBytes(16).toString('hex');
    const endsAt = this.now() + seconds * 1000;
    this.#links.set(token, { id, entry, endsAt, hasStarted: false, leadsOn });
    return token;
  }
}
