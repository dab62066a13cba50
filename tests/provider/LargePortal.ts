import type { IncomingMessage, ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import type { CatalogueSize } from './catalogue';
import { LargeCatalogue } from './LargeCatalogue';
import type { PortalReply } from './stalker/PortalSessions';
import type { PortalKind } from './stalker/portalKinds';
import { type PortalOptions, StalkerPortal } from './stalker/StalkerPortal';

export interface LargePortalOptions extends Partial<CatalogueSize> {
  kind?: PortalKind;
  /** How long each reply takes, as over the internet. */
  replyMs?: number;
  /** No film comes or goes by itself. */
  isQuiet?: boolean;
}

/** Of so many replies one fails. */
const REPLIES_PER_FAILURE = 400;
/** After so many lists a film comes, or goes. */
const LISTS_PER_ADDED = 40;
const LISTS_PER_REMOVED = 50;

/** A portal that is as large and as busy as they are. */
export class LargePortal extends StalkerPortal {
  readonly catalogue: LargeCatalogue;
  #replies = 0;
  #lists = 0;
  readonly #isQuiet: boolean;
  readonly #replyMs: number;

  constructor(
    { kind = 'old panel', replyMs = 0, isQuiet = false, ...size }: CatalogueSize & LargePortalOptions,
    surroundings: Omit<PortalOptions, 'kind' | 'catalogue'>,
  ) {
    const catalogue = new LargeCatalogue(size);
    super({ ...surroundings, kind, catalogue, requestsPerSecond: Number.POSITIVE_INFINITY });
    this.catalogue = catalogue;
    this.#isQuiet = isQuiet;
    this.#replyMs = replyMs;
  }

  override async answer(request: IncomingMessage, response: ServerResponse, url: URL): Promise<boolean> {
    const isLarge = url.pathname.startsWith(new URL('..', this.address).pathname);
    if (isLarge && this.#replyMs) await wait(this.#replyMs);
    return super.answer(request, response, url);
  }

  override reply(request: IncomingMessage, query: URLSearchParams): PortalReply {
    this.#replies += 1;
    if (this.#replies % REPLIES_PER_FAILURE === 0) throw new Error('Too many connections');
    const reply = super.reply(request, query);
    if (query.get('action') !== 'get_ordered_list' || typeof reply !== 'object') return reply;
    if (query.get('type') === 'vod' && query.get('category') === this.catalogue.closedCategory.id) return '';
    if (!this.#isQuiet) {
      this.#lists += 1;
      if (this.#lists % LISTS_PER_ADDED === 0) this.catalogue.addMovies(1);
      if (this.#lists % LISTS_PER_REMOVED === 0) this.catalogue.removeMovies(1);
    }
    return reply;
  }
}
