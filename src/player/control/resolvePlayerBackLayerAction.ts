export interface PlayerLayers {
  liveDrawerOpen: boolean;
  /** The overlay is shown, and its seek bar has the focus. */
  seekBarFocused: boolean;
  trackPanelOpen: boolean;
}

export type PlayerBackLayerAction = 'closeLiveDrawer' | 'cancelSeek' | 'closeTrackPanel' | 'exitPlayer';

/** Back peels one layer. The overlay itself is none: with nothing on it open, back leaves the player. */
export function resolvePlayerBackLayerAction(layers: PlayerLayers): PlayerBackLayerAction {
  if (layers.liveDrawerOpen) return 'closeLiveDrawer';
  if (layers.trackPanelOpen) return 'closeTrackPanel';
  return layers.seekBarFocused ? 'cancelSeek' : 'exitPlayer';
}
