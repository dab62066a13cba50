import { isTV } from '../../core/device/runtimePlatform';
import type { PublishedValue } from '../../core/publishedValue';
import { clock } from '../../native/clock';
import type { TvFocusWish } from '../../tv/focus/findWantedIndex';
import type { TvVirtualizedFocusController } from '../../tv/focus/useTvVirtualizedFocusController';

/** Nobody waits until a list of 50,000 has been read for a channel that was moved to its end. */
const MOST_PAGES = 6;
/** The press that led to the list may arrive once more in it. */
const SELECT_SUPPRESSION_MS = 900;

/** Where a remote's focus goes in the channel list: after the player, a category or a menu. */
export class LiveFocus {
  #suppressedUntil = 0;

  constructor(
    /** The row that had the focus last, in the category that is shown. */
    readonly focusedChannelId: PublishedValue<string | null>,
    readonly list: TvVirtualizedFocusController,
  ) {}

  get isSelectSuppressed(): boolean {
    return clock.monotonicNow() < this.#suppressedUntil;
  }

  suppressSelect(): void {
    this.#suppressedUntil = clock.monotonicNow() + SELECT_SUPPRESSION_MS;
  }

  /** The list begins anew, with another category. */
  enterCategory(entry: TvFocusWish): void {
    this.suppressSelect();
    this.focusedChannelId.set(null);
    // Under a finger it begins at its start.
    if (isTV) this.list.want(entry);
  }

  /** The player has closed. */
  awaitReturn(): void {
    this.suppressSelect();
    this.list.awaitAnswer();
  }

  /** The home screen asks for the focus, or the drawer has closed. */
  enter = (): boolean => {
    if (!this.list.isOwnerFocused()) this.suppressSelect();
    return this.list.enter();
  };

  /** A menu or another screen was open for the channel, which may have moved or gone meanwhile. */
  returnToChannel(key: string, index: number): void {
    this.list.want({ key, index, pages: MOST_PAGES });
  }
}
