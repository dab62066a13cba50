import type { PlayerRouteParams } from '../../core/routeParams';

/** How the one player is shown. Replaced as a whole with every change. */
export interface PlayerPresentationState {
  mode: 'hidden' | 'fullscreen' | 'mini';
  /** Of the last opening; kept while the player shrinks and grows. */
  params?: PlayerRouteParams;
  /** The picture is on another screen now. */
  externalPlaybackActive: boolean;
  /** The player has decided to leave: its route may go. */
  allowRouteRemoval: boolean;
  /** Rises with each new session. Steps that wait compare it before they go on. */
  logicalSessionRevision: number;
  /** Of the stream that the session presents. */
  sourceKey?: string;
}

export type PlayerPresentationEvent =
  | { type: 'open'; params: PlayerRouteParams }
  | { type: 'source'; key: string }
  | { type: 'minimize' | 'restore' | 'leave' | 'stop' }
  | { type: 'route-removal'; allowed: boolean }
  | { type: 'external'; active: boolean };

export const initialPlayerPresentation: PlayerPresentationState = {
  mode: 'hidden',
  externalPlaybackActive: false,
  allowRouteRemoval: false,
  logicalSessionRevision: 0,
};

/** The same state when the event changes nothing. */
export function transitionPlayerPresentation(
  state: PlayerPresentationState,
  event: PlayerPresentationEvent,
): PlayerPresentationState {
  const { mode, externalPlaybackActive, logicalSessionRevision } = state;
  const reset = () => ({ ...initialPlayerPresentation, logicalSessionRevision: logicalSessionRevision + 1 });
  switch (event.type) {
    case 'open':
      return {
        ...state,
        mode: mode === 'mini' ? 'mini' : 'fullscreen',
        params: event.params,
        allowRouteRemoval: false,
      };
    case 'source':
      if (event.key === state.sourceKey) return state;
      return { ...state, sourceKey: event.key, logicalSessionRevision: logicalSessionRevision + 1 };
    case 'minimize':
      return mode === 'fullscreen' ? { ...state, mode: 'mini' } : state;
    case 'restore':
      return mode === 'mini' ? { ...state, mode: 'fullscreen', allowRouteRemoval: false } : state;
    case 'leave':
      if (mode !== 'fullscreen') return state;
      return externalPlaybackActive ? { ...state, mode: 'mini' } : reset();
    case 'stop':
      return mode === 'hidden' && state.sourceKey === undefined ? state : reset();
    case 'route-removal':
      return event.allowed === state.allowRouteRemoval
        ? state
        : { ...state, allowRouteRemoval: event.allowed };
    case 'external':
      return mode === 'hidden' || event.active === externalPlaybackActive
        ? state
        : { ...state, externalPlaybackActive: event.active };
  }
}
