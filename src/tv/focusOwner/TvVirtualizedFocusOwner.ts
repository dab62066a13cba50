import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import type { TvElement } from '../../ui/ui';
import type { TvFastScrollMove } from '../fastScroll/fastScrollRules';
import { createTvFocusAfterScrollController } from '../focusReturn/createTvFocusAfterScrollController';

export interface TvVirtualizedFocusTarget {
  targetIndex: number;
  targetKey: string;
}

export interface TvVirtualizedFocusOwnerOptions {
  /** In the order of the list. */
  itemKeys: readonly string[];
  /** How long nothing may have focus before the list counts as left. */
  blurDelayMs?: number;
  getTargetRef(key: string): TvElement | null | undefined;
  /** Scrolls the list so that the target gets mounted. */
  onTargetKey(target: TvVirtualizedFocusTarget, move: TvFastScrollMove): void;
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
 * What a list means by its focus, while the elements come and go: the item that has it, the item that a jump is on
 * its way to, and whether the list has it at all.
 */
export class TvVirtualizedFocusOwner {
  #focused = false;
  #currentKey: string | null = null;
  #pendingTargetKey: string | null = null;
  #lastFocusMovedAt = 0;
  #stopBlurTimer: Off = () => {};
  readonly #focusAfterScroll = createTvFocusAfterScrollController();

  constructor(public options: TvVirtualizedFocusOwnerOptions) {}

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

  deactivate(): void {
    this.#stopBlurTimer();
    this.#dropTarget();
    this.#focused = false;
  }

  /** Jumps that follow each other before focus lands go on from the last target. */
  jumpTo(targetIndex: number, move: TvFastScrollMove): void {
    const { itemKeys, getTargetRef, onTargetKey, setProgrammaticFocusSource } = this.options;
    const currentKey = this.#logicalKey;
    const target = resolveTvVirtualizedFocusTarget({ itemKeys, currentKey, targetIndex });
    if (!target) return;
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
