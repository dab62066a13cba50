import { getPlayerReturnFocusRestoreDelays } from '../../core/timing/getPlayerReturnFocusRestoreDelays';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import type { TvElement } from '../../ui/ui';

/** Says whether a request still stands. Each request has a token of its own. */
export interface FocusRequestOwner<Token> {
  token: Token;
  isCurrent(token: Token): boolean;
  /** The target has taken focus. */
  hasAcceptedFocus?(): boolean;
}

export interface FocusSchedule<Token> {
  /** Asked at every attempt: lists mount their items late. */
  targetRef(): TvElement | null | undefined;
  isTV: boolean;
  /** One attempt for each, in milliseconds from the call. */
  delays?: readonly number[];
  owner?: FocusRequestOwner<Token>;
  setPreferredFocus?: boolean;
}

/** For one element that is on the screen. */
export function requestTvFocus(element: TvElement | null | undefined): void {
  element?.requestTVFocus?.();
}

/** Asks for focus again and again, until the owner has had enough. Without an owner every attempt is made. */
export function focusTvTargetAfterScroll<Token>(schedule: FocusSchedule<Token>): Off {
  const { targetRef, isTV, owner, setPreferredFocus = true } = schedule;
  if (!isTV) return () => {};
  const attempt = () => {
    if (owner && (!owner.isCurrent(owner.token) || owner.hasAcceptedFocus?.() === true)) return cancel();
    const target = targetRef();
    target?.focus?.();
    if (setPreferredFocus) target?.setNativeProps?.({ hasTVPreferredFocus: true });
    requestTvFocus(target);
  };
  const delays = schedule.delays ?? getPlayerReturnFocusRestoreDelays(isTV);
  const timers = delays.map((delay) => clock.setTimer(attempt, delay));
  const cancel = () => {
    for (const stop of timers) stop();
  };
  return cancel;
}
