import { isTV } from '../../core/device/runtimePlatform';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import type { TvElement } from '../../ui/ui';
import type { TvFastScrollMove } from '../fastScroll/fastScrollRules';
import { createTvFocusAfterScrollController } from '../focusReturn/createTvFocusAfterScrollController';
import { findWantedIndex, type TvFocusWish } from './findWantedIndex';

export interface TvVirtualizedFocusTarget {
  targetIndex: number;
  targetKey: string;
}

/** The list as it is drawn now. */
export interface TvVirtualizedFocusOwnerOptions {
  /** In the order of the list. */
  itemKeys: readonly string[];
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
  /** How long nothing may have focus before the list counts as left. */
  blurDelayMs?: number;
  /** For items that do not get their reference from the owner. */
  getTargetRef?(key: string): TvElement | null | undefined;
  /** Scrolls the list so that the target gets mounted; without a move it is wanted from outside. */
  onTargetKey(target: TvVirtualizedFocusTarget, move?: TvFastScrollMove): void;
  onItemFocus?(key: string, source: 'page' | 'native'): void;
  onItemBlur?(key: string): void;
  setProgrammaticFocusSource?(source: 'page'): void;
}

export function resolveTvVirtualizedCurrentIndex(options: {
  itemKeys: readonly string[];
  currentKey: string | null;
  ownerFocused: boolean;
}): number {
  const { itemKeys, currentKey, ownerFocused } = options;
  return ownerFocused && currentKey !== null ? itemKeys.indexOf(currentKey) : -1;
}

export function resolveTvVirtualizedFocusTarget(options: {
  itemKeys: readonly string[];
  currentKey: string | null;
  targetIndex: number;
}): TvVirtualizedFocusTarget | null {
  const { itemKeys, currentKey, targetIndex } = options;
  const targetKey = itemKeys[targetIndex];
  return targetKey === undefined || targetKey === currentKey ? null : { targetIndex, targetKey };
}

export const shouldDeactivateTvVirtualizedFocusOwner = (options: {
  blurredKey: string;
  currentKey: string | null;
  pendingTargetKey: string | null;
}): boolean => options.currentKey === options.blurredKey && options.pendingTargetKey === null;

const BLUR_DELAY_MS = 80;

/**
 * What a list means by its focus, while the elements come and go: the item that has it, the one that is wanted, and
 * whether the list has it at all. A wish stands until its item has the focus, a direction key has moved it, or the
 * list is left.
 */
export class TvVirtualizedFocusOwner {
  #focused = false;
  #currentKey: string | null = null;
  /** Where the current item stood when it was last there. */
  #currentIndex = 0;
  #currentSection: string | undefined;
  #wish: TvFocusWish | null = null;
  /** Something else has the focus for as long as the list has no items. */
  #hasStandIn = false;
  /** What the wish or a jump has come to: it asks for the focus as soon as it is drawn. */
  #pendingTargetKey: string | null = null;
  #lastFocusMovedAt = 0;
  #stopBlurTimer: Off = () => {};
  readonly #elements = new Map<string, TvElement>();
  readonly #references = new Map<string, (element: TvElement | null) => void>();
  readonly #focusAfterScroll = createTvFocusAfterScrollController();

  constructor(public options: TvVirtualizedFocusOwnerOptions) {}

  /** All that an item needs. A key always gets the same reference, so that drawing an item again leaves it alone. */
  getItemRef = (key: string): ((element: TvElement | null) => void) => {
    const known = this.#references.get(key);
    if (known) return known;
    const reference = (element: TvElement | null) => {
      if (!element) return void this.#elements.delete(key);
      this.#elements.set(key, element);
      if (key === this.#pendingTargetKey && this.#mayTakeFocus) element.requestTVFocus?.();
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
    this.#dropTarget();
    this.#wish = { ...wish, madeIn: wish.section ?? this.options.section };
    this.#hasStandIn = false;
    queueMicrotask(this.serve);
  }

  /** The home screen asks for the focus. False: not yet, or there is nothing to focus. */
  enter(): boolean {
    const { isLoaded = true, itemKeys, section, focusStandIn } = this.options;
    const awaited = this.#wish?.section;
    if (!isLoaded || (awaited !== undefined && awaited !== section)) return false;
    if (!isTV) return itemKeys.length > 0;
    if (!this.#focused && !this.#wish) this.want({});
    if (itemKeys.length > 0) return true;
    this.#hasStandIn = focusStandIn?.() ?? false;
    return this.#hasStandIn;
  }

  /** After each drawing: does what can be done now. */
  serve = (): void => {
    const { itemKeys, section, isLoaded = true } = this.options;
    const place = itemKeys.indexOf(this.#currentKey ?? '');
    if (place >= 0) this.#currentIndex = place;
    const wish = this.#wish;
    if (!wish || !isLoaded || !this.#mayTakeFocus || (wish.section !== undefined && wish.section !== section))
      return;
    if (itemKeys.length === 0) {
      // Once for each wish: people may have closed it.
      this.#hasStandIn ||= this.options.focusStandIn?.(wish) ?? false;
      return;
    }
    const targetIndex = findWantedIndex(wish, this.options);
    const targetKey = itemKeys[targetIndex];
    if (targetKey === undefined) return;
    this.#pendingTargetKey = targetKey;
    this.options.onTargetKey({ targetIndex, targetKey });
    // Under a finger nothing ever takes focus, and the next page would scroll the list back.
    if (!isTV) this.#dropWish();
    else this.#elements.get(targetKey)?.requestTVFocus?.();
  };

  /** Who has the focus now, and whether a direction key has moved it there. */
  follow(element: TvElement | null, isByKey: boolean): void {
    const key = element && this.#keyOf(element);
    const before = this.#currentKey;
    if (this.#focused && before !== null && before !== key) this.options.onItemBlur?.(before);
    if (key !== null) this.#enterItem(key, isByKey);
    else if (element === null) this.#replaceCurrent();
    // Whatever lies over the list has the focus for a while only.
    else if (this.options.isReady !== false) {
      if (isByKey) this.#dropWish();
      if (before !== null) this.scheduleItemBlur(before);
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

  /** The item that had the focus has gone: the one in its place gets it before anything is painted. */
  #replaceCurrent(): void {
    const isOnItsWay = this.#wish !== null || this.#pendingTargetKey !== null;
    if (this.#focused && !isOnItsWay) {
      const key = this.#currentKey ?? undefined;
      this.#wish = { key, index: this.#currentIndex, madeIn: this.#currentSection };
      this.#hasStandIn = false;
    }
    this.serve();
  }

  get #mayTakeFocus(): boolean {
    return this.options.enabled !== false && this.options.isReady !== false;
  }

  #keyOf(element: TvElement): string | null {
    for (const [key, known] of this.#elements) if (known === element) return key;
    return null;
  }

  #dropWish(): void {
    this.#wish = null;
    this.#dropTarget();
  }

  // --- what has the focus

  /** Tells whether a jump or the platform moved the focus. */
  markItemFocused(key: string): 'page' | 'native' {
    const source = this.#pendingTargetKey === null ? 'native' : 'page';
    this.#stopBlurTimer();
    this.#dropTarget();
    this.#focused = true;
    this.#currentKey = key;
    this.#lastFocusMovedAt = clock.now();
    return source;
  }

  /** Focus passes from item to item by way of nowhere, so the list keeps it for a moment. */
  scheduleItemBlur(blurredKey: string): void {
    this.#stopBlurTimer();
    this.#stopBlurTimer = clock.setTimer(() => {
      const currentKey = this.#currentKey;
      const pendingTargetKey = this.#pendingTargetKey;
      if (shouldDeactivateTvVirtualizedFocusOwner({ blurredKey, currentKey, pendingTargetKey }))
        this.#focused = false;
    }, this.options.blurDelayMs ?? BLUR_DELAY_MS);
  }

  setCurrentKey(key: string | null): void {
    this.#dropTarget();
    this.#currentKey = key;
  }

  /** The focus is somewhere else, and nothing is wanted any more. */
  deactivate(): void {
    this.#stopBlurTimer();
    this.#dropWish();
    this.#focused = false;
  }

  /** Jumps that follow each other before focus lands go on from the last target. */
  jumpTo(targetIndex: number, move: TvFastScrollMove): void {
    const { itemKeys, onTargetKey, setProgrammaticFocusSource } = this.options;
    const { getTargetRef = (key) => this.#elements.get(key) } = this.options;
    const currentKey = this.#logicalKey;
    const target = resolveTvVirtualizedFocusTarget({ itemKeys, currentKey, targetIndex });
    if (!target) return;
    this.#wish = null;
    this.#pendingTargetKey = target.targetKey;
    setProgrammaticFocusSource?.('page');
    onTargetKey(target, move);
    this.#focusAfterScroll.requestFocus(() => getTargetRef(target.targetKey));
  }

  getCurrentIndex(): number {
    const { itemKeys } = this.options;
    return resolveTvVirtualizedCurrentIndex({
      itemKeys,
      currentKey: this.#logicalKey,
      ownerFocused: this.#focused,
    });
  }

  getCurrentKey(): string | null {
    return this.#currentKey;
  }

  getLastFocusMovedAt(): number {
    return this.#lastFocusMovedAt;
  }

  isOwnerFocused(): boolean {
    return this.#focused;
  }

  get #logicalKey(): string | null {
    return this.#pendingTargetKey ?? this.#currentKey;
  }

  #dropTarget(): void {
    this.#pendingTargetKey = null;
    this.#focusAfterScroll.cancelFocus();
  }
}
