import { createPublishedValue } from '../core/publishedValue';

/** What the pages are read from: a category, or a search in it. */
export interface PageQuery {
  categoryId: string;
  providerId: string;
  includeAdult: boolean;
  search?: string;
}

export type ReadPage<Item> = (query: PageQuery & { limit: number; offset: number }) => Promise<Item[]>;

export interface LoadedPages<Item> {
  items: readonly Item[];
  /** Whose items these are; null before the first page and without a category. */
  query: PageQuery | null;
  isLoadingInitialPage: boolean;
  isLoadingMore: boolean;
  hasMore: boolean;
  error: Error | null;
}

const NOTHING: LoadedPages<never> = {
  items: [],
  query: null,
  isLoadingInitialPage: false,
  isLoadingMore: false,
  hasMore: false,
  error: null,
};

/** The library gives no more at once. */
const LARGEST_PAGE = 500;

const toError = (error: unknown) => (error instanceof Error ? error : new Error(String(error)));

/** The items of one category, read page by page. An answer counts only while nobody has asked for anything newer. */
export class LibraryPages<Item extends { libraryKey: string }> {
  readonly published = createPublishedValue<LoadedPages<Item>>(NOTHING);
  readonly #pageSize: number;
  #read: ReadPage<Item> = async () => [];
  #query: PageQuery | null = null;
  #request = 0;
  #isRefreshing = false;

  constructor(pageSize: number) {
    this.#pageSize = pageSize;
  }

  /** Empties the list at once and begins with the first page of the query. */
  open(query: PageQuery | null, read: ReadPage<Item>): void {
    this.#query = query;
    this.#read = read;
    this.published.set({ ...NOTHING, isLoadingInitialPage: query !== null });
    void this.#load(this.#pageSize, NOTHING);
  }

  /** Reads the first page again. What is shown stays until it is there. */
  readonly reload = (): Promise<void> => {
    this.#change({ isLoadingInitialPage: this.#query !== null });
    return this.#load(this.#pageSize, NOTHING);
  };

  /** The library has changed: the list stays until as much has been read again, so that nobody loses the place. */
  refresh(): Promise<void> {
    const { items, isLoadingMore } = this.published.get();
    // The page that is on its way no longer counts, and a list asks for it only once.
    const count = items.length + (isLoadingMore ? this.#pageSize : 0);
    this.#isRefreshing = true;
    return this.#load(Math.max(this.#pageSize, count), {});
  }

  readonly loadMore = async (): Promise<void> => {
    const { hasMore, isLoadingMore, isLoadingInitialPage, items } = this.published.get();
    if (!hasMore || isLoadingMore || isLoadingInitialPage) return;
    this.#change({ isLoadingMore: true, error: null });
    if (this.#isRefreshing) return this.refresh();
    await this.#answer(async (query) => {
      const page = await this.#read({ ...query, limit: this.#pageSize, offset: items.length });
      const known = new Set(items.map(({ libraryKey }) => libraryKey));
      const fresh = page.filter(({ libraryKey }) => !known.has(libraryKey) && known.add(libraryKey));
      return { items: [...items, ...fresh], hasMore: page.length >= this.#pageSize };
    });
  };

  /** Nothing that is under way counts any more. */
  close(): void {
    this.#request += 1;
  }

  async #load(count: number, afterFailure: Partial<LoadedPages<Item>>): Promise<void> {
    await this.#answer(async (query) => {
      const items: Item[] = [];
      for (let hasMore = true; hasMore && items.length < count; ) {
        const limit = Math.min(count - items.length, LARGEST_PAGE);
        const page = await this.#read({ ...query, limit, offset: items.length });
        items.push(...page);
        hasMore = page.length >= limit;
        if (!hasMore) return { items, hasMore };
      }
      return { items, hasMore: true };
    }, afterFailure);
  }

  async #answer(
    read: (query: PageQuery) => Promise<Partial<LoadedPages<Item>>>,
    afterFailure?: Partial<LoadedPages<Item>>,
  ): Promise<void> {
    this.#request += 1;
    const request = this.#request;
    const query = this.#query;
    let answer: Partial<LoadedPages<Item>> = { error: null };
    try {
      if (query) answer = { error: null, ...(await read(query)) };
    } catch (error) {
      answer = { ...afterFailure, error: toError(error) };
    }
    if (request !== this.#request) return;
    this.#isRefreshing = false;
    this.#change({ ...answer, query, isLoadingInitialPage: false, isLoadingMore: false });
  }

  #change(change: Partial<LoadedPages<Item>>): void {
    this.published.set({ ...this.published.get(), ...change });
  }
}
