/** What lies above what over the picture. Among equals the later one is above. */
export const playerLayers = {
  tap: 10,
  firstFrameVeil: 20,
  overlay: 50,
  switchCard: 50,
  liveDrawer: 60,
  notice: 60,
  failure: 70,
  exitVeil: 90,
} as const;

/** The same inside the overlay. */
export const overlayLayers = {
  backdrop: 0,
  topBar: 3,
  controlBar: 12,
  trackPanel: 40,
  centerPause: 46,
} as const;
