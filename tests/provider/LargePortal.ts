import type { IncomingMessage } from 'node:http';
import type { CatalogueSize } from './catalogue';
import { LargeCatalogue } from './LargeCatalogue';
import { StalkerPortal } from './stalker';

export interface LargePortalOptions extends Partial<CatalogueSize> {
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

/** A portal that is as large, as busy and as strict as they are. */
export class LargePortal extends StalkerPortal {
  readonly catalogue: LargeCatalogue;
  #replies = 0;
  #lists = 0;

  readonly #isQuiet: boolean;

  constructor(
    { isQuiet = false, ...size }: CatalogueSize & LargePortalOptions,
    macAddress: string,
    origin: string,
  ) {
    const catalogue = new LargeCatalogue(size);
    super(catalogue, macAddress, origin);
    this.catalogue = catalogue;
    this.#isQuiet = isQuiet;
  }

  override reply(request: IncomingMessage, query: URLSearchParams, nowMs: number): unknown {
    this.#replies += 1;
    if (this.#replies % REPLIES_PER_FAILURE === 0) throw new Error('Too many connections');
    const reply = super.reply(request, query, nowMs);
    const action = query.get('action');
    if (action === 'get_ordered_list' && !this.#isQuiet) {
      this.#lists += 1;
      if (this.#lists % LISTS_PER_ADDED === 0) this.catalogue.addMovies(1);
      if (this.#lists % LISTS_PER_REMOVED === 0) this.catalogue.removeMovies(1);
    }
    // Without the command of the item there is nothing to play.
    const isNamed = /\D/.test(query.get('cmd') ?? '');
    return action === 'create_link' && typeof reply === 'object' && !isNamed
      ? { js: { cmd: '', error: 'nothing_to_play' } }
      : reply;
  }
}
