import type { TVRemoteNavigationAction } from '../../tv/focus/tvRemoteEventTypes';

export type PlayerRemoteAction =
  | 'ignore'
  | 'commitPendingSeek'
  | 'togglePause'
  | 'switchChannelUp'
  | 'switchChannelDown'
  | 'switchToPreviousChannel'
  | 'focusOverlay'
  | 'showOverlay'
  | 'seekLeft'
  | 'seekRight';

export interface PlayerRemoteSituation {
  /** The remote has no action of its own for the play key. */
  isPlayKey: boolean;
  action: TVRemoteNavigationAction;
  showOverlay: boolean;
  overlayFocusActive: boolean;
  canSeek: boolean;
  canZapChannels: boolean;
  hasPendingSeek: boolean;
}

const UP = new Set<TVRemoteNavigationAction>(['up', 'pageUp', 'zapUp']);
const DOWN = new Set<TVRemoteNavigationAction>(['down', 'pageDown', 'zapDown']);
const CHANNEL_KEYS = new Set<TVRemoteNavigationAction>(['pageUp', 'zapUp', 'pageDown', 'zapDown']);
const SHOWS_OVERLAY = new Set<TVRemoteNavigationAction>(['up', 'down', 'pageUp', 'pageDown']);

/** What a key does that neither a drawer nor the focused overlay takes. */
export function resolvePlayerRemoteAction(situation: PlayerRemoteSituation): PlayerRemoteAction {
  const { isPlayKey, action, showOverlay, overlayFocusActive, canSeek, canZapChannels } = situation;
  const isSelect = action === 'select';
  if (situation.hasPendingSeek && (isSelect || isPlayKey)) return 'commitPendingSeek';
  if (isPlayKey) return 'togglePause';
  if (CHANNEL_KEYS.has(action)) {
    if (situation.hasPendingSeek) return 'ignore';
    if (canZapChannels) return UP.has(action) ? 'switchChannelUp' : 'switchChannelDown';
  }
  if (showOverlay && overlayFocusActive && !isSelect) return 'ignore';
  if (showOverlay && !canZapChannels && (action === 'up' || action === 'down')) return 'focusOverlay';
  if (action === 'left') return canSeek ? 'seekLeft' : 'ignore';
  if (action === 'right') return canSeek ? 'seekRight' : 'ignore';
  if (!showOverlay && canSeek && SHOWS_OVERLAY.has(action)) return 'showOverlay';
  if (showOverlay && !canZapChannels && !isSelect) return 'ignore';
  if (UP.has(action)) return 'switchChannelUp';
  if (DOWN.has(action)) return 'switchChannelDown';
  if (isSelect) return 'showOverlay';
  return action === 'previousChannel' ? 'switchToPreviousChannel' : 'ignore';
}
