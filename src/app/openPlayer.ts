import type { PlayerRouteParams } from '../core/routeParams';
import { rootNavigation } from '../native/ui';

/** Shows the player with the stream that `playStream` was given. */
export function openPlayer(params: PlayerRouteParams): void {
  rootNavigation.navigate('Player', params);
}
