import type { OverlayControlKey } from '../control/usePlayerOverlayController';

export type OverlayActionKey = Exclude<OverlayControlKey, 'overlay:back' | 'overlay:pip'>;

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
  'overlay:minimize',
];

/** In the order in which focus goes through them. */
export function listOverlayActionKeys(offered: OfferedActions): OverlayActionKey[] {
  return ORDER.filter((key) => key === 'overlay:pause' || key === 'overlay:minimize' || offered[key]);
}
