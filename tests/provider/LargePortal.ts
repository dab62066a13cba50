import type { IncomingMessage } from 'node:http';
import type { CatalogueSize } from './catalogue';
import { LargeCatalogue } from './LargeCatalogue';
import { REFUSAL, StalkerPortal } from './stalker';

export interface LargePortalOptions extends Partial<CatalogueSize> {
  /** How long each reply takes, as over the internet. */
  replyMs?: number;
  /** No film comes or goes by itself. */
  isQuiet?: boolean;
  /** Tells how many films there are, but not on how many pages, and calls each page 0, as most portals do. */
  hidesPages?: boolean;
}

/** Of so many replies one fails. */
const REPLIES_PER_FAILURE = 400;
/** After so many lists a film comes, or goes. */
const LISTS_PER_ADDED = 40;
const LISTS_PER_REMOVED = 50;

const withoutPages = (list: object) => ({
  ...list,
  cur_page: 0,
  total_pages: undefined,
  max_page_items: null,
});

/** A portal that is as large, as busy and as strict as they are. */
export class LargePortal extends StalkerPortal {
  readonly catalogue: LargeCatalogue;
  #replies = 0;
  #lists = 0;
  readonly #isQuiet: boolean;
  readonly #hidesPages: boolean;

  constructor(
    { isQuiet = false, hidesPages = false, ...size }: CatalogueSize & LargePortalOptions,
    macAddress: string,
    origin: string,
  ) {
    const catalogue = new LargeCatalogue(size);
    super(catalogue, macAddress, origin);
    this.catalogue = catalogue;
    this.#isQuiet = isQuiet;
    this.#hidesPages = hidesPages;
  }

  override reply(request: IncomingMessage, query: URLSearchParams, nowMs: number): unknown {
    this.#replies += 1;
    if (this.#replies % REPLIES_PER_FAILURE === 0) throw new Error('Too many connections');
    const reply = super.reply(request, query, nowMs);
    const action = query.get('action');
    if (query.get('type') === 'vod' && query.get('category') === this.catalogue.closedCategory.id)
      return REFUSAL;
    if (action === 'get_ordered_list' && !this.#isQuiet) {
      this.#lists += 1;
      if (this.#lists % LISTS_PER_ADDED === 0) this.catalogue.addMovies(1);
      if (this.#lists % LISTS_PER_REMOVED === 0) this.catalogue.removeMovies(1);
    }
    if (action === 'get_ordered_list' && this.#hidesPages && typeof reply === 'object')
      return { js: withoutPages((reply as { js: object }).js) };
    // Without the command of the item there is nothing to play.
    const isNamed = /\D/.test(query.get('cmd') ?? '');
    return action === 'create_link' && typeof reply === 'object' && !isNamed
      ? { js: { cmd: '', error: 'nothing_to_play' } }
      : reply;
  }
}
