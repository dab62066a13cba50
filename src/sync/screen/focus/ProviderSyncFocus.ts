import { requestTvFocus } from '../../../tv/focus/focusTvTargetAfterScroll';
import { rememberTvFocusedElement } from '../../../tv/focus/rememberTvFocus';
import { resolveTvListFocusTarget } from '../../../tv/focus/resolveTvFocus';
import { getTvFocusMemory } from '../../../tv/focus/TvFocusMemory';
import type { TvElement } from '../../../ui/ui';
import type { ProviderSyncFocusKey } from './buildProviderSyncFocusOrder';
import { resolveProviderSyncFocusFallback } from './resolveProviderSyncFocusFallback';

const SCREEN_ID = 'providerSync';

/**
 * Where the remote's focus is. Controls come and go with every operation: while the one that people are on cannot
 * have the focus, another one holds it, and gives it back.
 */
export class ProviderSyncFocus {
  readonly #elements;
  /** Where people are. */
  #home: ProviderSyncFocusKey;
  /** What has the focus for it. */
  #holder: ProviderSyncFocusKey | null = null;
  #order;

  /** The mounted controls by key, and which of them can take the focus. */
  constructor(elements: ReadonlyMap<string, TvElement>, order: readonly ProviderSyncFocusKey[]) {
    this.#elements = elements;
    this.#order = order;
    const memory = getTvFocusMemory();
    const { focusTarget } = resolveTvListFocusTarget({
      memory,
      screenId: SCREEN_ID,
      availableFocusTargets: order,
    });
    this.#home = (focusTarget as ProviderSyncFocusKey | null) ?? 'back';
  }

  /** The control has taken the focus. */
  notice(key: ProviderSyncFocusKey): void {
    if (key === this.#holder) return;
    this.#holder = key;
    this.want(key);
  }

  /** Gives the focus to a control, as soon as it is there. */
  want(key: ProviderSyncFocusKey): void {
    this.#moveHome(key);
    this.#hold();
  }

  /** To be called whenever the screen has been drawn. */
  settle(order: readonly ProviderSyncFocusKey[], isBusy: boolean): void {
    this.#order = order;
    const holder = this.#hold();
    // What is missing although nothing runs does not come back by itself, and must not take the focus when it does.
    if (!isBusy && holder !== this.#home) this.#moveHome(holder);
  }

  #moveHome(key: ProviderSyncFocusKey): void {
    this.#home = key;
    rememberTvFocusedElement(getTvFocusMemory(), SCREEN_ID, key);
  }

  #hold(): ProviderSyncFocusKey {
    const key = resolveProviderSyncFocusFallback(this.#home, this.#order);
    if (key !== this.#holder) {
      this.#holder = key;
      requestTvFocus(this.#elements.get(key));
    }
    return key;
  }
}
