import { createPublishedValue } from '../../core/publishedValue';
import { clock } from '../../native/clock';
import { rememberTvFocusedChannel, rememberTvFocusedElement } from '../../tv/focusMemory/rememberTvFocus';
import { resolveTvChannelFocusTarget } from '../../tv/focusMemory/resolveTvFocus';
import { getTvFocusMemory } from '../../tv/focusMemory/TvFocusMemory';
import { createTvFocusAfterScrollController } from '../../tv/focusReturn/createTvFocusAfterScrollController';
import { isFocusNowhere, type TvElement } from '../../ui/ui';

/** The channel list as the focus finds it. */
export interface LiveListView {
  categoryTitle: string | undefined;
  channelIds: readonly string[];
  /** The first page of the category is there. */
  isLoaded: boolean;
  isLoadingMore: boolean;
  hasMore: boolean;
  /** Nothing lies over the list that keeps the focus. */
  isFree: boolean;
  loadMore(): void;
  scrollToIndex(index: number): void;
  getRow(channelId: string): TvElement | undefined;
  /** For a category without channels. */
  focusHeader(): void;
}

/** A list that takes longer than this has lost the focus to whatever people did meanwhile. */
const ENTRY_MS = 2000;
/** The press that led to the list may arrive once more in it. */
export const LIVE_SELECT_SUPPRESSION_MS = 900;

/** Where a remote's focus goes in the channel list: after the player, a category, a menu or a page key. */
export class LiveFocus {
  /** The row that had the focus last, in the category that is shown. */
  readonly focusedId = createPublishedValue<string | null>(null);
  view!: LiveListView;

  /** The channel that the player was left on, until its row has the focus. */
  #returnId: string | null = null;
  #isReturnLookedUp = true;
  #entry: { at: 'first row' | 'best row'; until: number } | null = null;
  #targetId: string | null = null;
  #lastIndex = 0;
  /** Also while its row has just gone, and nothing has taken the focus since. */
  #hasFocus = false;
  #suppressedUntil = 0;
  readonly #attempts = createTvFocusAfterScrollController();

  get hasFocus(): boolean {
    return this.#hasFocus;
  }

  get isSelectSuppressed(): boolean {
    return clock.monotonicNow() < this.#suppressedUntil;
  }

  suppressSelect(): void {
    this.#suppressedUntil = clock.monotonicNow() + LIVE_SELECT_SUPPRESSION_MS;
  }

  /** The list begins anew, with another category. */
  enterCategory(): void {
    this.withdraw();
    this.suppressSelect();
    this.focusedId.set(null);
    this.#hasFocus = false;
    this.#enter('first row');
  }

  /** The player has closed. Which category its channel belongs to is being looked up. */
  awaitReturn(): void {
    this.withdraw();
    this.suppressSelect();
    this.#isReturnLookedUp = false;
  }

  returnTo(channelId: string | null): void {
    this.#isReturnLookedUp = true;
    this.#returnId = channelId;
  }

  /** Brings the focus into the list. False: not yet, ask again. */
  resolveFocusReturn(): boolean {
    if (!this.#isReturnLookedUp) return false;
    const { channelIds, isLoaded, isLoadingMore, hasMore, categoryTitle } = this.view;
    const returnId = this.#returnId;
    if (!isLoaded || channelIds.length === 0) {
      if (returnId) return false;
      this.#enter('best row');
      this.serve();
      return true;
    }
    if (returnId && !channelIds.includes(returnId) && (isLoadingMore || hasMore)) {
      if (!isLoadingMore) this.view.loadMore();
      return false;
    }
    const { channelId } = resolveTvChannelFocusTarget({
      memory: getTvFocusMemory(),
      categoryId: categoryTitle,
      explicitChannelId: returnId ?? this.focusedId.get(),
      availableChannelIds: channelIds,
    });
    this.#returnId = null;
    this.suppressSelect();
    if (channelId) this.focusRow(channelId);
    return true;
  }

  /** Without a choice the focus goes back to where it was; a chosen category gets it as soon as it is there. */
  returnFromDrawer(): void {
    if (this.#entry) this.serve();
    else this.resolveFocusReturn();
  }

  /** Scrolls to the row and tries until it has the focus. */
  focusRow(channelId: string): void {
    const index = this.view.channelIds.indexOf(channelId);
    this.withdraw();
    // It would not tell of its focus again, and the attempts would go on.
    if (index < 0 || (this.currentIndex() === index && !isFocusNowhere())) return;
    this.#targetId = channelId;
    this.view.scrollToIndex(index);
    this.#attempts.requestFocus(() => this.view.getRow(channelId));
  }

  focusIndex(index: number): void {
    const { channelIds } = this.view;
    const channelId = channelIds[Math.min(Math.max(0, index), channelIds.length - 1)];
    if (channelId) this.focusRow(channelId);
  }

  /** After each change of the list: what waits for it is done, and a row that has gone gives the focus to its place. */
  serve(): void {
    const { channelIds, isFree, isLoaded } = this.view;
    if (!isFree || !isLoaded) return;
    const entry = this.#entry;
    if (entry) {
      this.#entry = null;
      if (clock.monotonicNow() > entry.until) return;
      if (channelIds.length === 0) this.view.focusHeader();
      else if (entry.at === 'first row') this.focusIndex(0);
      else this.resolveFocusReturn();
      return;
    }
    const focusedId = this.focusedId.get();
    const index = focusedId ? channelIds.indexOf(focusedId) : -1;
    if (index >= 0) this.#lastIndex = index;
    const isAwaited = this.#targetId !== null || this.#returnId !== null || !this.#isReturnLookedUp;
    if (!this.#hasFocus || isAwaited || !isFocusNowhere()) return;
    if (channelIds.length === 0) this.view.focusHeader();
    else this.focusIndex(this.#lastIndex);
  }

  markRowFocused(channelId: string): void {
    const { categoryTitle, channelIds } = this.view;
    this.#hasFocus = true;
    this.#lastIndex = channelIds.indexOf(channelId);
    this.focusedId.set(channelId);
    // On its way back from the player the focus may come by its old row.
    if (this.#targetId === null || this.#targetId === channelId) this.withdraw(this.#returnId);
    const memory = getTvFocusMemory();
    rememberTvFocusedChannel(memory, categoryTitle, channelId);
    rememberTvFocusedElement(memory, 'live', `channel:${channelId}`);
  }

  markHeaderFocused(): void {
    this.#hasFocus = false;
    this.withdraw();
  }

  markListLeft(): void {
    if (isFocusNowhere()) this.serve();
    else this.#hasFocus = false;
  }

  /** People have taken the focus elsewhere, or it has arrived. */
  withdraw(returnId: string | null = null): void {
    this.#returnId = returnId;
    this.#entry = null;
    this.#targetId = null;
    this.#attempts.cancelFocus();
  }

  /** The place of the row that has the focus; -1 while another part of the screen has it. */
  currentIndex(): number {
    const focusedId = this.focusedId.get();
    return this.#hasFocus && focusedId ? this.view.channelIds.indexOf(focusedId) : -1;
  }

  #enter(at: 'first row' | 'best row'): void {
    this.#entry = { at, until: clock.monotonicNow() + ENTRY_MS };
  }
}
