import { createPublishedValue } from '../../core/publishedValue';
import { clock } from '../../native/clock';
import { rememberTvFocusedChannel, rememberTvFocusedElement } from '../../tv/focusMemory/rememberTvFocus';
import { resolveTvChannelFocusTarget, resolveTvEpgFocusTarget } from '../../tv/focusMemory/resolveTvFocus';
import { getTvFocusMemory } from '../../tv/focusMemory/TvFocusMemory';
import { createTvFocusAfterScrollController } from '../../tv/focusReturn/createTvFocusAfterScrollController';
import { isFocusNowhere, type TvElement } from '../../ui/ui';

/** The channel list as the focus finds it. */
export interface LiveListView {
  /** Each remembers its own place. */
  isGuide: boolean;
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
  /** The channel with which a category begins that somebody has just chosen. */
  findEntry(): string | undefined;
  /** For a category without channels. */
  focusHeader(): void;
}

/** What the focus is on its way to. */
type Wanted =
  /** The channel that the player was left on; undefined while it is being looked up. The home screen asks for it. */
  | { kind: 'return'; channelId: string | undefined }
  /** A list that is not there yet: its first row, or the one that people know. */
  | { kind: 'first row' | 'known row'; until: number }
  /** A channel that may stand on a later page; without it the one in its place. */
  | { kind: 'channel'; channelId: string; index: number; pagesLeft: number }
  | { kind: 'row'; channelId: string };

/** After this time people have done something else. */
const LIST_WAIT_MS = 2000;
/** Nobody waits until a list of 50,000 has been read for a channel that was moved to its end. */
const MOST_PAGES = 6;
/** The press that led to the list may arrive once more in it. */
export const LIVE_SELECT_SUPPRESSION_MS = 900;

/** Where a remote's focus goes in the channel list: after the player, a category, a menu or a page key. */
export class LiveFocus {
  /** The row that had the focus last, in the category that is shown. */
  readonly focusedId = createPublishedValue<string | null>(null);
  view!: LiveListView;

  #wanted: Wanted | null = null;
  /** Also while its row has just gone, and nothing has taken the focus since. */
  #hasFocus = false;
  #lastIndex = 0;
  #suppressedUntil = 0;
  readonly #attempts = createTvFocusAfterScrollController();

  get hasFocus(): boolean {
    return this.#hasFocus;
  }

  get isSelectSuppressed(): boolean {
    return clock.monotonicNow() < this.#suppressedUntil;
  }

  /** The place of the row that has the focus; -1 while another part of the screen has it. */
  get currentIndex(): number {
    const focusedId = this.focusedId.get();
    return this.#hasFocus && focusedId ? this.view.channelIds.indexOf(focusedId) : -1;
  }

  /** The list begins anew, with another category. */
  enterCategory(): void {
    this.#suppressSelect();
    this.focusedId.set(null);
    this.#hasFocus = false;
    this.#want({ kind: 'first row', until: clock.monotonicNow() + LIST_WAIT_MS });
  }

  /** The player has closed. */
  awaitReturn(): void {
    this.#suppressSelect();
    this.#want({ kind: 'return', channelId: undefined });
  }

  /** The answer may come when people have already gone on from there. */
  returnTo(channelId: string | undefined): void {
    if (this.#wanted?.kind === 'return') this.#want(channelId ? { kind: 'return', channelId } : null);
  }

  /** Brings the focus into the list. False: not yet, ask again. */
  resolveLiveFocusReturn(): boolean {
    const { isGuide, channelIds, isLoaded, isLoadingMore, hasMore, categoryTitle } = this.view;
    const isReturn = this.#wanted?.kind === 'return';
    const returnId = this.#wanted?.kind === 'return' ? this.#wanted.channelId : undefined;
    if (isReturn && !returnId) return false;
    if (!isLoaded || channelIds.length === 0) {
      if (isReturn) return false;
      this.#want({ kind: 'known row', until: clock.monotonicNow() + LIST_WAIT_MS });
      this.serve();
      return true;
    }
    if (returnId && !channelIds.includes(returnId) && (isLoadingMore || hasMore)) {
      if (!isLoadingMore) this.view.loadMore();
      return false;
    }
    const explicitId = returnId ?? this.focusedId.get();
    const options = { memory: getTvFocusMemory(), availableChannelIds: channelIds };
    const { channelId } = isGuide
      ? resolveTvEpgFocusTarget({ ...options, explicitFocusTarget: explicitId })
      : resolveTvChannelFocusTarget({
          ...options,
          categoryId: categoryTitle,
          explicitChannelId: explicitId,
        });
    this.#suppressSelect();
    this.focusIndex(channelIds.indexOf(channelId ?? ''));
    return true;
  }

  /** The drawer has closed. A category that was chosen there gets the focus as soon as it is there. */
  returnFromDrawer(): void {
    if (this.#wanted) this.serve();
    else this.resolveLiveFocusReturn();
  }

  /** A menu or another screen was open for the channel, which may have moved or gone meanwhile. */
  returnToChannel(channelId: string, index: number): void {
    this.#want({ kind: 'channel', channelId, index, pagesLeft: MOST_PAGES });
    this.serve();
  }

  /** Scrolls to the nearest row and tries until it has the focus. */
  focusIndex(index: number): void {
    const { channelIds, scrollToIndex, getRow } = this.view;
    const nearest = Math.min(Math.max(0, index), channelIds.length - 1);
    const channelId = channelIds[nearest];
    this.withdraw();
    // A row that has the focus would not tell of it again, and the attempts would go on.
    if (!channelId || (this.currentIndex === nearest && !isFocusNowhere())) return;
    this.#wanted = { kind: 'row', channelId };
    this.#lastIndex = nearest;
    scrollToIndex(nearest);
    this.#attempts.requestFocus(() => getRow(channelId));
  }

  /** After each change of the list: does what waits for it. */
  serve(): void {
    const { channelIds, isFree, isLoaded } = this.view;
    if (!isFree || !isLoaded) return;
    const wanted = this.#wanted;
    if (!wanted) this.#rescue();
    else if (wanted.kind === 'channel') this.#seek(wanted);
    else if (wanted.kind === 'row' && !channelIds.includes(wanted.channelId))
      this.focusIndex(this.#lastIndex);
    else if (wanted.kind === 'first row' || wanted.kind === 'known row') {
      this.withdraw();
      if (clock.monotonicNow() > wanted.until && !isFocusNowhere()) return;
      if (channelIds.length === 0) this.view.focusHeader();
      else if (wanted.kind === 'first row') {
        this.focusIndex(channelIds.indexOf(this.view.findEntry() ?? ''));
      } else this.resolveLiveFocusReturn();
    }
  }

  handleLiveChannelFocus(channelId: string): void {
    const { categoryTitle, channelIds } = this.view;
    this.#hasFocus = true;
    this.#lastIndex = channelIds.indexOf(channelId);
    this.focusedId.set(channelId);
    // On its way the focus may come by its old row, which gets it back from whatever has closed.
    const wanted = this.#wanted;
    if (!wanted || !('channelId' in wanted) || wanted.channelId === channelId) this.withdraw();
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
  withdraw(): void {
    this.#want(null);
  }

  #want(wanted: Wanted | null): void {
    this.#wanted = wanted;
    this.#attempts.cancelFocus();
  }

  #seek(wanted: Extract<Wanted, { kind: 'channel' }>): void {
    const { channelIds, hasMore, isLoadingMore, loadMore, focusHeader } = this.view;
    const found = channelIds.indexOf(wanted.channelId);
    if (found < 0 && hasMore && wanted.pagesLeft > 0) {
      if (isLoadingMore) return;
      wanted.pagesLeft -= 1;
      loadMore();
    } else if (channelIds.length === 0) focusHeader();
    else this.focusIndex(found < 0 ? wanted.index : found);
  }

  /** A refresh or a menu may take away the row that has the focus: it goes to the one in its place. */
  #rescue(): void {
    const { channelIds, focusHeader } = this.view;
    const index = channelIds.indexOf(this.focusedId.get() ?? '');
    if (index >= 0) this.#lastIndex = index;
    if (!this.#hasFocus || !isFocusNowhere()) return;
    if (channelIds.length === 0) focusHeader();
    else this.focusIndex(this.#lastIndex);
  }

  #suppressSelect(): void {
    this.#suppressedUntil = clock.monotonicNow() + LIVE_SELECT_SUPPRESSION_MS;
  }
}
