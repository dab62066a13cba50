import type { HomeTabId } from '../../core/routeParams';

export type HomeBackDecision = 'handledByContent' | 'expandSidebar' | 'goHome' | 'exit';
export type HomePlayerReturnFocusDecision = 'focusContent' | 'none';

/** The press that left the player may still be on its way when home is shown. */
export const HOME_PLAYER_RETURN_BACK_SUPPRESS_MS = 500;

export function resolveHomeBackDecision(situation: {
  isTV: boolean;
  isSidebarExpanded: boolean;
  activeTab: HomeTabId;
  contentClosedTransientUi: boolean;
}): HomeBackDecision {
  if (situation.contentClosedTransientUi) return 'handledByContent';
  if (situation.isTV && !situation.isSidebarExpanded) return 'expandSidebar';
  return situation.activeTab === 'home' ? 'exit' : 'goHome';
}

/** `suppressUntil` 0 means that nothing is suppressed. */
export function shouldSuppressHomeBackAfterPlayerReturn(times: {
  now: number;
  suppressUntil: number;
}): boolean {
  return times.suppressUntil > 0 && times.now < times.suppressUntil;
}

/** A phone and a plain tab switch leave the focus alone; the channel list always has a place to return to. */
export function resolveHomePlayerReturnFocusDecision(playerReturn: {
  isTV: boolean;
  normalizedReturnTab: HomeTabId;
  hasContentReturnTarget: boolean;
}): HomePlayerReturnFocusDecision {
  const { isTV, normalizedReturnTab, hasContentReturnTarget } = playerReturn;
  return isTV && (hasContentReturnTarget || normalizedReturnTab === 'channels') ? 'focusContent' : 'none';
}
