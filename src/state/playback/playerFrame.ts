import { miniPlayerLayout } from '../../core/theme/layoutTokens';
import type { WindowFacts } from '../../ui/ui';
import type { PlayerPresentationState } from './transitionPlayerPresentation';

export interface PlayerFrame {
  left: number;
  top: number;
  width: number;
  height: number;
}

type Mode = PlayerPresentationState['mode'];

/** Where the player lies over the screens. */
export function getPlayerFrame(
  mode: Mode,
  isTV: boolean,
  { width, height, insets }: Pick<WindowFacts, 'width' | 'height' | 'insets'>,
): PlayerFrame {
  // The surface goes on living unseen.
  if (mode === 'hidden') return { left: 0, top: 0, width: 1, height: 1 };
  if (mode === 'fullscreen') return { left: 0, top: 0, width, height };
  const { aspectRatio, maxViewportFraction } = miniPlayerLayout;
  const form = isTV ? 'tv' : 'mobile';
  const margin = miniPlayerLayout.margin[form];
  const miniWidth = Math.min(
    miniPlayerLayout.width[form],
    isTV ? maxViewportFraction * width : Number.POSITIVE_INFINITY,
    width - insets.left - insets.right - 2 * margin,
  );
  const miniHeight = miniWidth / aspectRatio;
  return {
    left: width - insets.right - margin - miniWidth,
    top: height - insets.bottom - margin - miniHeight,
    width: miniWidth,
    height: miniHeight,
  };
}
