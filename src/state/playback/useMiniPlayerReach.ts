import { isTV } from '../../core/device/runtimePlatform';
import { useWindowFacts } from '../../ui/ui';
import { getPlayerFrame } from './playerFrame';
import { useMiniPlayerFocusEscape } from './playerPresentation';

/** How far the small player reaches up from the lower end of the window; 0 while there is none. */
export function useMiniPlayerReach(): number {
  const isShown = useMiniPlayerFocusEscape();
  const facts = useWindowFacts();
  return isShown ? facts.height - getPlayerFrame('mini', isTV, facts).top : 0;
}
