export type OverlayActionKey = `overlay:${
  | 'pause'
  | 'liveEdge'
  | 'guide'
  | 'player'
  | 'rate'
  | 'timing'
  | 'chapters'
  | 'backendPin'
  | 'audio'
  | 'text'
  | 'airplay'
  | 'minimize'}`;

/** Which of the actions that depend on the stream, the player and the device are there. */
export type OfferedActions = Record<Exclude<OverlayActionKey, 'overlay:pause' | 'overlay:minimize'>, boolean>;

const ORDER: readonly OverlayActionKey[] = [
  'overlay:pause',
  'overlay:liveEdge',
  'overlay:guide',
  'overlay:player',
  'overlay:rate',
  'overlay:timing',
  'overlay:chapters',
  'overlay:backendPin',
  'overlay:audio',
  'overlay:text',
  'overlay:airplay',
  'overlay:minimize',
];

/** In the order in which focus goes through them. */
export function listOverlayActionKeys(offered: OfferedActions): OverlayActionKey[] {
  return ORDER.filter((key) => key === 'overlay:pause' || key === 'overlay:minimize' || offered[key]);
}
