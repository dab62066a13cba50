import { isTV } from '../../core/device/runtimePlatform';
import { useWindowFacts } from '../../ui/ui';
import { getPlayerFrame } from './playerFrame';
import { useMiniPlayerFocusEscape } from './playerPresentation';

/** How far the small player reaches into the window from its lower end, or from the right; 0 while there is none. */
export function useMiniPlayerReach(from: 'below' | 'right' = 'below'): number {
  const isShown = useMiniPlayerFocusEscape();
  const facts = useWindowFacts();
  if (!isShown) return 0;
  const { left, top } = getPlayerFrame('mini', isTV, facts);
  return from === 'below' ? facts.height - top : facts.width - left;
}
