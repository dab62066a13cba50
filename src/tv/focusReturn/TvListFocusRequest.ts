import { isTV } from '../../core/device/runtimePlatform';
import type { TvElement } from '../../ui/ui';
import { rememberTvFocusedElement } from '../focusMemory/rememberTvFocus';
import { resolveTvListFocusTarget } from '../focusMemory/resolveTvFocus';
import { getTvFocusMemory } from '../focusMemory/TvFocusMemory';
import { createTvFocusAfterScrollController } from './createTvFocusAfterScrollController';

export interface TvListFocusRequestOptions {
  /** Under which the focus memory knows the list. */
  screenId: string;
  /** What the list shows of it, such as a category. Nobody waits while the last item of another one is looked for. */
  section?: string;
  itemKeys: readonly string[];
  /** The list is on top and may take focus; requests wait until it is. */
  isReady: boolean;
  /** For lists that come in pages: a wanted item is looked for up to the last page. */
  hasMore?: boolean;
  loadMore?(): void;
  scrollToIndex(index: number): void;
  getTargetRef(key: string): TvElement | null | undefined;
  /** The item that the request has chosen, before it has focus. */
  onTarget?(key: string): void;
}

const sectionOf = (screenId: string) => `section of ${screenId}`;

/**
 * Brings focus into a list from outside: to the item that was asked for, else to the one that had it last, else to
 * the first. The request stands until something takes the focus.
 */
export class TvListFocusRequest {
  #pending: { explicitKey: string | null } | null = null;
  readonly #focusAfterScroll = createTvFocusAfterScrollController();
  /** The item that is to ask for preferred focus as soon as it is mounted. */
  readonly #setPreferredKey;

  constructor(
    public options: TvListFocusRequestOptions,
    setPreferredKey: (key: string | null) => void,
  ) {
    this.#setPreferredKey = setPreferredKey;
  }

  /** False when there is nothing to focus. */
  request(explicitKey: string | null = null): boolean {
    if (this.options.itemKeys.length === 0) return false;
    this.withdraw();
    this.#pending = { explicitKey };
    this.serve();
    return true;
  }

  /** Called again whenever the list has changed. */
  serve(): void {
    const { screenId, itemKeys, isReady, hasMore, loadMore, scrollToIndex, getTargetRef } = this.options;
    // Whatever has come over the list has the focus now.
    if (!isReady) this.#rest();
    if (!this.#pending || !isReady || itemKeys.length === 0) return;
    const memory = getTvFocusMemory();
    const { explicitKey } = this.#pending;
    const wantedKey = explicitKey ?? this.#lastKeyOfSection();
    if (wantedKey && hasMore && !itemKeys.includes(wantedKey)) {
      loadMore?.();
      return;
    }
    const { focusTarget } = resolveTvListFocusTarget({
      memory,
      screenId,
      explicitFocusTarget: explicitKey,
      availableFocusTargets: itemKeys,
    });
    if (focusTarget === null) return;
    scrollToIndex(itemKeys.indexOf(focusTarget));
    this.options.onTarget?.(focusTarget);
    // Under a finger nothing ever takes focus, and the next page would scroll the list back.
    if (!isTV) this.#pending = null;
    else this.#setPreferredKey(focusTarget);
    this.#focusAfterScroll.requestFocus(() => getTargetRef(focusTarget));
  }

  /** An item has focus; the list will return to it. */
  markItemFocused(key: string): void {
    const { screenId, section } = this.options;
    rememberTvFocusedElement(getTvFocusMemory(), screenId, key);
    if (section) rememberTvFocusedElement(getTvFocusMemory(), sectionOf(screenId), section);
    this.withdraw();
  }

  /** The focus went somewhere else, or the list is no longer where it belongs. */
  withdraw = (): void => {
    this.#pending = null;
    this.#rest();
  };

  #rest(): void {
    this.#focusAfterScroll.cancelFocus();
    this.#setPreferredKey(null);
  }

  #lastKeyOfSection(): string | undefined {
    const { screenId, section } = this.options;
    const { lastFocusedElementByScreen: remembered } = getTvFocusMemory();
    const isElsewhere = section !== undefined && remembered.get(sectionOf(screenId)) !== section.trim();
    return isElsewhere ? undefined : remembered.get(screenId);
  }
}
