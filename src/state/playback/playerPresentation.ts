import { useSyncExternalStore } from 'react';
import { createPublishedValue } from '../../core/publishedValue';
import type { PlayerRouteParams } from '../../core/routeParams';
import type { RootNavigation } from '../../ui/ui';
import {
  initialPlayerPresentation,
  type PlayerPresentationEvent,
  transitionPlayerPresentation,
} from './transitionPlayerPresentation';

/** A screen's own navigation, or the app's. */
export type PlayerNavigator = Pick<RootNavigation, 'navigate'>;

export function createPlayerPresentationStore() {
  const state = createPublishedValue(initialPlayerPresentation);
  const dispatch = (event: PlayerPresentationEvent) =>
    state.set(transitionPlayerPresentation(state.get(), event));
  return {
    getSnapshot: state.get,
    getRevision: () => state.get().logicalSessionRevision,
    subscribe: state.subscribe,
    dispatch,

    /** True when it led to the player's route. A player that is small, or plays elsewhere, stays where it is. */
    open(navigator: PlayerNavigator, params: PlayerRouteParams): boolean {
      const { mode, externalPlaybackActive } = state.get();
      const stays = mode === 'mini' || externalPlaybackActive;
      dispatch({ type: 'open', params });
      if (!stays) navigator.navigate('Player', params);
      return !stays;
    },

    restore(navigator: PlayerNavigator): void {
      if (state.get().mode === 'hidden') return;
      dispatch({ type: 'restore' });
      navigator.navigate('Player', state.get().params);
    },
  };
}

/** There is one player. */
export const playerPresentation = createPlayerPresentationStore();

/** Shows the player with the stream that `playStream` has taken. Any screen may call it. */
export const navigateToPlayer = playerPresentation.open;

/** True while the small player is shown: focus may leave the content for it. */
export function useMiniPlayerFocusEscape(): boolean {
  return useSyncExternalStore(
    playerPresentation.subscribe,
    () => playerPresentation.getSnapshot().mode === 'mini',
  );
}
