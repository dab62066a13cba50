import { isTV } from '../../core/device/runtimePlatform';
import type { Off } from '../../native/off';
import { focusTvTargetAfterScroll } from '../../tv/focus/focusTvTargetAfterScroll';
import {
  isDirectionalTVRemoteNavigationAction,
  type TVRemoteNavigationAction,
} from '../../tv/focus/tvRemoteEventTypes';
import type { OverlayControlKey, OverlayFocusRefs } from './usePlayerOverlayController';

/** Leads the focus to a control of the overlay until it is there, or until somebody presses a key. */
export class OverlayEntryFocus {
  readonly #refs: OverlayFocusRefs;
  #request: { key: OverlayControlKey; cancel: Off } | null = null;
  #lastKey: OverlayControlKey | null = null;

  constructor(refs: OverlayFocusRefs) {
    this.#refs = refs;
  }

  /** A key that was asked for last is not asked for again. */
  ask(key: OverlayControlKey | null): void {
    if (key === this.#lastKey) return;
    this.#lastKey = key;
    if (!key) return;
    this.cancel();
    const target = this.#refs[key];
    this.#request = {
      key,
      cancel: focusTvTargetAfterScroll({ targetRef: () => target.current, isTV, setPreferredFocus: false }),
    };
  }

  cancel(): void {
    this.#request?.cancel();
    this.#request = null;
  }

  forget(): void {
    this.cancel();
    this.#lastKey = null;
  }

  readonly cancelOnRemoteAction = (action: TVRemoteNavigationAction): void => {
    if (action === 'select' || isDirectionalTVRemoteNavigationAction(action)) this.cancel();
  };

  /** The focus has gone elsewhere by itself. */
  readonly acceptNativeFocus = (key: OverlayControlKey | 'overlay:seekbar'): void => {
    if (this.#request && this.#request.key !== key) this.cancel();
  };
}
