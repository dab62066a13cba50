import { isTV } from '../../core/device/runtimePlatform';
import type { TvElement } from '../../ui/ui';
import { focusTvTargetAfterScroll, requestTvFocus } from './focusTvTargetAfterScroll';

export interface TvFocusAfterScrollController {
  /** Takes the place of the request before it. */
  requestFocus(getTarget: () => TvElement | null | undefined): void;
  /** The target has focus: no further attempt. */
  acceptFocus(): void;
  cancelFocus(): void;
}

/** Keeps one focus request at a time. */
export function createTvFocusAfterScrollController(): TvFocusAfterScrollController {
  let cancelAttempts = () => {};
  const stop = () => cancelAttempts();
  return {
    requestFocus(getTarget) {
      stop();
      const cancel = focusTvTargetAfterScroll({ targetRef: getTarget, isTV, setPreferredFocus: false });
      cancelAttempts = cancel;
      if (!isTV) return;
      // A key that comes before the first attempt would go on from where the focus was.
      const target = getTarget();
      if (target) requestTvFocus(target);
      // What a key has scrolled to is mounted as soon as that key has been dealt with.
      else queueMicrotask(() => cancelAttempts === cancel && requestTvFocus(getTarget()));
    },
    acceptFocus: stop,
    cancelFocus: stop,
  };
}
