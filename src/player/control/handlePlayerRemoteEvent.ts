import {
  normalizeTVRemoteNavigationEvent,
  type TVRemoteContext,
  type TVRemoteNavigationSession,
} from '../../tv/focus/normalizeTVRemoteNavigationEvent';
import type { TVRemoteNavigationAction } from '../../tv/focus/tvRemoteEventTypes';
import type { RemoteEvent } from '../../ui/ui';
import { resolvePlayerChannelDrawerRemoteDecision } from './resolvePlayerChannelDrawerRemoteDecision';
import { type PlayerRemoteAction, resolvePlayerRemoteAction } from './resolvePlayerRemoteAction';

const STEP_MS = 10_000;

/** The player as the remote finds it when a key comes. */
export interface PlayerUnderRemote {
  /** It fills the screen, its route has arrived and it is not leaving. */
  isReady: boolean;
  /** The failure panel has the focus, and all keys but back. */
  hasFailed: boolean;
  isLivePlayback: boolean;
  canSeek: boolean;
  currentStreamIsChannel: boolean;
  channelWindowAvailable: boolean;
  categoryWindowAvailable: boolean;
  playbackSurfaceActive: boolean;
  /** Another device is taking the picture over. */
  isHeldElsewhere: boolean;
  showOverlay: boolean;
  overlayFocusActive: boolean;
  trackPanelOpen: boolean;
  liveDrawerOpen: boolean;
  seekBarFocused: boolean;
  hasPendingSeek: boolean;
}

/** What the remote can do to it. */
export interface PlayerRemoteControls {
  /** Focus that is still on its way into the overlay must not overtake the key. */
  cancelOnRemoteAction(action: TVRemoteNavigationAction): void;
  /** Keeps the overlay up for a while. */
  noteActivity(): void;
  acceptSelect(): boolean;
  showOverlayWithActivity(): void;
  openChannelDrawer(): void;
  openCategoryDrawer(): void;
  closeLiveDrawer(): void;
  commitPendingSeek(): boolean;
  queueSeekDelta(milliseconds: number): void;
  requestZap(key: 'zapUp' | 'zapDown' | 'previousChannel'): void;
  togglePause(): void;
}

/** One key of the remote. Back does not come this way. */
export function handlePlayerRemoteEvent(
  event: RemoteEvent,
  session: TVRemoteNavigationSession,
  player: PlayerUnderRemote,
  controls: PlayerRemoteControls,
): void {
  const action = normalizeTVRemoteNavigationEvent(event, { session, context: contextOf(player) });
  if (!player.isReady || player.hasFailed) return;
  controls.cancelOnRemoteAction(action);
  if (steerDrawers(action, player, controls)) return;

  const isOverlayFocused = player.showOverlay && player.overlayFocusActive && !player.trackPanelOpen;
  const isMove = ['left', 'right', 'up', 'down', 'select'].includes(action);
  // The focused control takes these by itself, and the seek bar steps by itself.
  if (isMove && isOverlayFocused && (player.seekBarFocused || !player.hasPendingSeek)) {
    controls.noteActivity();
    return;
  }

  const isPlayKey = event.eventType === 'playPause';
  const remoteAction = resolvePlayerRemoteAction({
    ...player,
    action,
    isPlayKey,
    canZapChannels: player.isLivePlayback,
  });
  perform(remoteAction, action === 'select', controls);
}

function contextOf(player: PlayerUnderRemote): TVRemoteContext {
  if (player.liveDrawerOpen) return 'drawer';
  if (player.showOverlay && player.overlayFocusActive) return 'overlay';
  return player.isLivePlayback ? 'live-player' : 'player';
}

/** True when the key belongs to the drawers. */
function steerDrawers(
  action: TVRemoteNavigationAction,
  player: PlayerUnderRemote,
  controls: PlayerRemoteControls,
): boolean {
  const decision = resolvePlayerChannelDrawerRemoteDecision({
    ...player,
    action,
    drawerOpen: player.liveDrawerOpen,
    isTaken:
      (player.showOverlay && player.overlayFocusActive) ||
      player.trackPanelOpen ||
      player.seekBarFocused ||
      player.hasPendingSeek ||
      player.isHeldElsewhere,
  });
  if (decision === 'close') controls.closeLiveDrawer();
  else if (decision === 'openChannels') controls.openChannelDrawer();
  else if (decision === 'openCategories') controls.openCategoryDrawer();
  return decision !== 'ignore';
}

function perform(action: PlayerRemoteAction, isSelect: boolean, controls: PlayerRemoteControls): void {
  const { queueSeekDelta, requestZap, showOverlayWithActivity } = controls;
  const actions: Record<PlayerRemoteAction, () => void> = {
    ignore() {},
    commitPendingSeek() {
      if (isSelect && !controls.acceptSelect()) return;
      controls.commitPendingSeek();
      showOverlayWithActivity();
    },
    togglePause() {
      controls.togglePause();
      showOverlayWithActivity();
    },
    showOverlay: () => showOverlayWithActivity(),
    focusOverlay: () => showOverlayWithActivity(),
    seekLeft: () => queueSeekDelta(-STEP_MS),
    seekRight: () => queueSeekDelta(STEP_MS),
    switchChannelUp: () => requestZap('zapUp'),
    switchChannelDown: () => requestZap('zapDown'),
    switchToPreviousChannel: () => requestZap('previousChannel'),
  };
  actions[action]();
}
