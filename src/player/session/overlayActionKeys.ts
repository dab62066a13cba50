import { isTV } from '../../core/device/runtimePlatform';
import { OVERLAY_CONTROLS } from '../control/usePlayerOverlayController';
import { type QuickActionKey, trackPanelModeByAction } from '../overlays/PlayerQuickActions';
import type { TrackPanelMode } from '../overlays/TrackPanel';

/** Which of the actions that depend on the stream, the player and the device are there. */
export type OfferedActions = Record<Exclude<QuickActionKey, 'overlay:pause' | 'overlay:minimize'>, boolean>;

const ACTIONS = OVERLAY_CONTROLS.filter((key): key is QuickActionKey => key !== 'overlay:back');

/** In the order in which they stand, and in which focus goes through them. */
export function listOverlayActionKeys(offered: OfferedActions): QuickActionKey[] {
  return ACTIONS.filter((key) => {
    // A phone has a large button of its own in the middle of the picture.
    if (key === 'overlay:pause') return isTV;
    return key === 'overlay:minimize' || offered[key];
  });
}

/** The action that opens a panel, and has the focus again when it closes. */
export const getTrackPanelAction = (mode: TrackPanelMode): QuickActionKey =>
  ACTIONS.find((key) => trackPanelModeByAction[key] === mode) ?? 'overlay:player';
