import { isTV } from '../../core/device/runtimePlatform';
import { clock } from '../../native/clock';
import type { TvElement } from '../../ui/ui';
import type { TvFastScrollMove } from './fastScrollRules';
import { findWantedIndex, type ItemKeys, type StandingWish, type TvFocusWish } from './findWantedIndex';

export interface TvVirtualizedFocusTarget {
  targetIndex: number;
  targetKey: string;
}

/** The list as it is drawn now. */
export interface TvVirtualizedFocusOwnerOptions {
  /** In the order of the list. */
  itemKeys: ItemKeys;
  /** What the list shows of its screen, such as a category. */
  section?: string;
  /** The items are those of the section. */
  isLoaded?: boolean;
  /** False: the sidebar has the focus, or is about to get it. */
  enabled?: boolean;
  /** Nothing lies over the list. Wishes wait until then. */
  isReady?: boolean;
  /** For lists that come in pages. */
  hasMore?: boolean;
  loadMore?(): void;
  /** The item that the focus enters at when none is named. */
  getEntryKey?(): string | undefined;
  /** For a list without items. False: there is nothing to focus yet. */
  focusStandIn?(wish?: TvFocusWish): boolean;
  /** Scrolls the list so that the target gets mounted; without a move it is wanted from outside. */
  onTargetKey(target: TvVirtualizedFocusTarget, move?: TvFastScrollMove): void;
  onItemFocus?(key: string, source: 'page' | 'native'): void;
  onItemBlur?(key: string): void;
}

export function resolveTvVirtualizedCurrentIndex(options: {
  itemKeys: ItemKeys;
  currentKey: string | null;
  ownerFocused: boolean;
}): number {
  const { itemKeys, currentKey, ownerFocused } = options;
  return ownerFocused && currentKey !== null ? itemKeys.indexOf(currentKey) : -1;
}

export function resolveTvVirtualizedFocusTarget(options: {
  itemKeys: ItemKeys;
  currentKey: string | null;
  targetIndex: number;
}): TvVirtualizedFocusTarget | null {
  const { itemKeys, currentKey, targetIndex } = options;
  const targetKey = targetIndex >= 0 ? itemKeys.at(targetIndex) : undefined;
  return targetKey === undefined || targetKey === currentKey ? null : { targetIndex, targetKey };
}

export const shouldDeactivateTvVirtualizedFocusOwner = (options: {
  blurredKey: string;
  currentKey: string | null;
  pendingTargetKey: string | null;
}): boolean => options.currentKey === options.blurredKey && options.pendingTargetKey === null;

/** How long nothing may have focus before the list counts as left. */
const BLUR_DELAY_MS = 80;
const NOT_BLURRED = { key: '', until: Number.POSITIVE_INFINITY };

/**
 * What a list means by its focus, while the elements come and go: the item that has it, the one that is wanted, and
 * whether the list has it at all. A wish stands until its item has the focus, a direction key has moved it, or the
 * list is left.
 */
export class TvVirtualizedFocusOwner {
  #focused = false;
  /** The item that the focus is on, and not only on its way from or to. */
  #heldKey: string | null = null;
  /** A control beside the list has the focus. */
  #isBeside = false;
  #currentKey: string | null = null;
  /** Where the current item stood when it was last there. */
  #currentIndex = 0;
  #currentSection: string | undefined;
  #wish: StandingWish | 'looked up' | null = null;
  /** Something else has the focus for as long as the list has no items. */
  #hasStandIn = false;
  /** What the wish or a jump has come to: it asks for the focus as soon as it is drawn. */
  #pendingTargetKey: string | null = null;
  #lastFocusMovedAt = 0;
  /** The item that the focus has left for nowhere, and how long the list may still have it. */
  #blurred = NOT_BLURRED;
  readonly #elements = new Map<string, TvElement>();
  readonly #references = new Map<string, (element: TvElement | null) => void>();

  constructor(public options: TvVirtualizedFocusOwnerOptions) {}

  /** All that an item needs. A key always gets the same reference, so that drawing an item again leaves it alone. */
  getItemRef = (key: string): ((element: TvElement | null) => void) => {
    const known = this.#references.get(key);
    if (known) return known;
    const reference = (element: TvElement | null) => {
      if (!element) return void this.#elements.delete(key);
      this.#elements.set(key, element);
      const { enabled, isReady } = this.options;
      if (key === this.#pendingTargetKey && enabled !== false && isReady !== false)
        element.requestTVFocus?.();
    };
    this.#references.set(key, reference);
    return reference;
  };

  getItemElement(key: string | null): TvElement | undefined {
    return key === null ? undefined : this.#elements.get(key);
  }

  // --- what is wanted

  /** Takes the place of the wish before it, and is served once the list is drawn as it is by then. */
  want(wish: TvFocusWish): void {
    this.#pendingTargetKey = null;
    this.#wish = { ...wish, madeIn: wish.section ?? this.options.section };
    this.#hasStandIn = false;
    queueMicrotask(this.serve);
  }

  /** What is wanted is still being looked up. */
  awaitAnswer(): void {
    this.#pendingTargetKey = null;
    this.#wish = 'looked up';
  }

  /** It may come when people have already gone on from there. */
  answer(wish: TvFocusWish): void {
    if (this.#wish === 'looked up') this.want(wish);
  }

  /** The home screen asks for the focus. False: not yet, or there is nothing to focus. */
  enter(): boolean {
    const { isLoaded = true, itemKeys, focusStandIn } = this.options;
    // People were quicker.
    if (this.#isBeside && !this.#wish) return true;
    if (isTV && !this.#focused && !this.#wish) this.want({});
    if (!isLoaded || this.#awaitsMore) return false;
    if (!isTV) return itemKeys.length > 0;
    if (itemKeys.length > 0) return true;
    this.#hasStandIn = focusStandIn?.() ?? false;
    return this.#hasStandIn;
  }

  /** After each drawing: does what can be done now. */
  serve = (): void => {
    const { itemKeys, enabled, isReady, isLoaded } = this.options;
    const place = itemKeys.indexOf(this.#currentKey ?? '');
    const hasMoved = place >= 0 && place !== this.#currentIndex;
    if (place >= 0) this.#currentIndex = place;
    if (hasMoved && this.#currentKey === this.#heldKey) this.#showHeld();
    const wish = this.#wish;
    if (!wish || wish === 'looked up' || this.#awaitsMore) return;
    if ([enabled, isReady, isLoaded].includes(false)) return;
    if (itemKeys.length === 0) {
      // Once for each wish: people may have closed it.
      this.#hasStandIn ||= this.options.focusStandIn?.(wish) ?? false;
      return;
    }
    const targetIndex = findWantedIndex(wish, this.options);
    const targetKey = targetIndex >= 0 ? itemKeys.at(targetIndex) : undefined;
    if (targetKey === undefined) return;
    if (targetKey === this.#heldKey) {
      this.#dropWish();
      this.#showHeld();
      return;
    }
    this.#pendingTargetKey = targetKey;
    this.options.onTargetKey({ targetIndex, targetKey });
    // Under a finger nothing ever takes focus, and the next page would scroll the list back.
    if (!isTV) this.#dropWish();
    else this.#elements.get(targetKey)?.requestTVFocus?.();
  };

  /** The item keeps the focus where it stands now, and its list scrolls there. */
  #showHeld(): void {
    this.getItemElement(this.#heldKey)?.requestTVFocus?.();
  }

  /** Who has the focus now, and whether a direction key has moved it there. */
  follow(element: TvElement | null, isByKey: boolean): void {
    const key = element && this.#keyOf(element);
    const before = this.#heldKey;
    this.#heldKey = key;
    this.#isBeside = element !== null && key === null;
    if (before !== null && before !== key) this.options.onItemBlur?.(before);
    if (key !== null) this.#enterItem(key, isByKey);
    else if (element === null) this.#replaceLost();
    // Whatever lies over the list has the focus for a while only.
    else if (this.options.isReady !== false) {
      if (isByKey) this.#dropWish();
      this.#focused = false;
    }
  }

  #enterItem(key: string, isByKey: boolean): void {
    // After a menu the item that was left has the focus first.
    if (isByKey || key === this.#pendingTargetKey) this.#wish = null;
    const source = this.markItemFocused(key);
    this.#currentIndex = this.options.itemKeys.indexOf(key);
    this.#currentSection = this.options.section;
    this.options.onItemFocus?.(key, source);
    this.serve();
  }

  /**
   * What had the focus has gone. Of the list's items the one in its place gets it before anything is painted. A list
   * that has a stand-in answers for the controls beside it, too.
   */
  #replaceLost(): void {
    const { enabled, focusStandIn } = this.options;
    const isOnItsWay = this.#wish !== null || this.#pendingTargetKey !== null;
    if (enabled !== false && !isOnItsWay && (this.#focused || focusStandIn)) {
      const place = { key: this.#currentKey ?? undefined, index: this.#currentIndex };
      this.#wish = this.#focused ? { ...place, madeIn: this.#currentSection } : {};
      this.#hasStandIn = false;
    }
    this.serve();
  }

  get #awaitsMore(): boolean {
    const wish = this.#wish;
    return wish === 'looked up' || (wish?.section !== undefined && wish.section !== this.options.section);
  }

  #keyOf(element: TvElement): string | null {
    for (const [key, known] of this.#elements) if (known === element) return key;
    return null;
  }

  #dropWish(): void {
    this.#wish = null;
    this.#pendingTargetKey = null;
  }

  // --- what has the focus

  /** Tells whether a jump or the platform moved the focus. */
  markItemFocused(key: string): 'page' | 'native' {
    const source = this.#pendingTargetKey === null ? 'native' : 'page';
    this.#pendingTargetKey = null;
    this.#focused = true;
    this.#blurred = NOT_BLURRED;
    this.#currentKey = key;
    this.#lastFocusMovedAt = clock.now();
    return source;
  }

  /** For items that tell of their focus themselves: it passes from one to the next by way of nowhere. */
  scheduleItemBlur(key: string): void {
    this.#blurred = { key, until: clock.now() + BLUR_DELAY_MS };
  }

  setCurrentKey(key: string | null): void {
    this.#pendingTargetKey = null;
    this.#currentKey = key;
  }

  /** The focus is somewhere else, and nothing is wanted any more. */
  deactivate(): void {
    this.#dropWish();
    this.#focused = false;
  }

  /** Jumps that follow each other before focus lands go on from the last target. */
  jumpTo(targetIndex: number, move: TvFastScrollMove): void {
    const { itemKeys, onTargetKey } = this.options;
    const currentKey = this.#logicalKey;
    const target = resolveTvVirtualizedFocusTarget({ itemKeys, currentKey, targetIndex });
    if (!target) return;
    this.#wish = null;
    this.#pendingTargetKey = target.targetKey;
    onTargetKey(target, move);
    this.#elements.get(target.targetKey)?.requestTVFocus?.();
  }

  getCurrentIndex(): number {
    const { itemKeys } = this.options;
    return resolveTvVirtualizedCurrentIndex({
      itemKeys,
      currentKey: this.#logicalKey,
      ownerFocused: this.isOwnerFocused(),
    });
  }

  getCurrentKey(): string | null {
    return this.#currentKey;
  }

  getLastFocusMovedAt(): number {
    return this.#lastFocusMovedAt;
  }

  isOwnerFocused(): boolean {
    const { key: blurredKey, until } = this.#blurred;
    const currentKey = this.#currentKey;
    const pendingTargetKey = this.#pendingTargetKey;
    const isLeft = shouldDeactivateTvVirtualizedFocusOwner({ blurredKey, currentKey, pendingTargetKey });
    return this.#focused && !(isLeft && clock.now() >= until);
  }

  get #logicalKey(): string | null {
    return this.#pendingTargetKey ?? this.#currentKey;
  }
}
