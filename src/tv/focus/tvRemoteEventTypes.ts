/**
 * Holds the vocabulary of the remote: the actions that the app knows and the tables that lead from
 * event types to them. The tables match exactly, case included; only the page and channel keys
 * have a tolerant way in, normalizeTVRemoteEventType, whose result is a key of DIRECTIONAL_TYPES.
 */
export type TVRemoteNavigationAction =
  | 'back'
  | 'select'
  | 'left'
  | 'right'
  | 'up'
  | 'down'
  | 'pageUp'
  | 'pageDown'
  | 'zapUp'
  | 'zapDown'
  | 'previousChannel'
  | 'unknown';

/** Remotes spell these four in many ways. */
const ALIASES = new Map([
  ['channelup', 'channelUp'],
  ['channeldown', 'channelDown'],
  ['pageup', 'pageUp'],
  ['pagedown', 'pageDown'],
]);

const BACK = new Set(['menu', 'back']);
const SELECT = new Set([
  'select',
  'enter',
  'center',
  'centerDown',
  'centerUp',
  'ok',
  'selectDown',
  'selectUp',
  'click',
  'tap',
]);

/**
 * Long presses and swipes share the action of the plain key.
 */
export const DIRECTIONAL_TYPES = new Map<string, TVRemoteNavigationAction>([
  ['left', 'left'],
  ['longLeft', 'left'],
  ['swipeLeft', 'left'],
  ['right', 'right'],
  ['longRight', 'right'],
  ['swipeRight', 'right'],
  ['up', 'up'],
  ['longUp', 'up'],
  ['swipeUp', 'up'],
  ['down', 'down'],
  ['longDown', 'down'],
  ['swipeDown', 'down'],
  ['pageUp', 'pageUp'],
  ['pageDown', 'pageDown'],
  ['channelUp', 'zapUp'],
  ['channelDown', 'zapDown'],
  ['rewind', 'previousChannel'],
  ['skipBackward', 'previousChannel'],
  ['previous', 'previousChannel'],
]);

/**
 * The action previousChannel is left out, so rewind is in the table above and yet does not count
 * as directional.
 */
export const DIRECTIONAL_TV_NAVIGATION_ACTIONS: readonly TVRemoteNavigationAction[] = [
  'left',
  'right',
  'up',
  'down',
  'pageUp',
  'pageDown',
  'zapUp',
  'zapDown',
];

export const isDirectionalTVRemoteNavigationAction = (action: TVRemoteNavigationAction): boolean =>
  DIRECTIONAL_TV_NAVIGATION_ACTIONS.includes(action);

export const isBackLikeTVEventType = (type: string): boolean => BACK.has(type);
export const isSelectLikeTVEventType = (type: string): boolean => SELECT.has(type);

/** The event type that an alias stands for; null when the text is none. */
export function normalizeTVRemoteEventType(type: string): string | null {
  // ' Channel_UP ' becomes channelup and gives channelUp, which the table turns into zapUp;
  // 'select' gives null.
  return ALIASES.get(type.toLowerCase().replace(/[\s_-]/g, '')) ?? null;
}
