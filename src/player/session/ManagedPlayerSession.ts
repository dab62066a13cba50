import { createContext, useContext } from 'react';
import type { PlayerPresentationState } from '../../state/playback/transitionPlayerPresentation';

/** What binds the one player to the stack of screens. */
export interface ManagedPlayerSession {
  presentation: PlayerPresentationState;
  /** The player's route is on top. */
  isRouteFocused: boolean;
  /** It has come to rest there; told on TV and on an iPhone only. */
  isRouteTransitionReady: boolean;
  reportRouteTransition(routeKey: string, isReady: boolean): void;
  /** There is one place for a handler; the function that comes back empties it. */
  registerBackHandler(handler: () => void): () => void;
  handleRouteBack(): void;
  miniPlayerControlsFocused: boolean;
  setMiniPlayerControlsFocused(isFocused: boolean): void;
}

export const ManagedPlayerSessionContext = createContext<ManagedPlayerSession | null>(null);

export function useManagedPlayerSession(): ManagedPlayerSession {
  const session = useContext(ManagedPlayerSessionContext);
  if (!session) throw new Error('Player session must be inside PlayerSessionProvider');
  return session;
}
