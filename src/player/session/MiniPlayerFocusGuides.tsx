import { miniPlayerLayout } from '../../core/theme/layoutTokens';
import { useMiniPlayerFocusTarget } from '../../state/playback/miniPlayerFocusTarget';
import type { PlayerFrame } from '../../state/playback/playerFrame';
import { getTvFocusMemory } from '../../tv/focus/TvFocusMemory';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { StyleSheet, TVFocusGuideView, useWindowFacts } from '../../ui/ui';
import { useManagedPlayerSession } from './ManagedPlayerSession';

const BUTTONS = 3;

/** Unseen bridges between the small player and the screen that it lies on. */
export function MiniPlayerFocusGuides({ frame }: { frame: PlayerFrame }) {
  const { miniPlayerControlsFocused } = useManagedPlayerSession();
  const target = useMiniPlayerFocusTarget();
  const { controlMinHeight } = useTvPlatformMetrics().layout;
  const { height, insets } = useWindowFacts();
  const { padding, gap, margin } = miniPlayerLayout;
  const { left, top } = frame;

  if (miniPlayerControlsFocused) {
    const lastBrowsed = getTvFocusMemory().lastBrowseNativeFocusTarget;
    if (lastBrowsed === undefined) return null;
    const above = { left, top, width: frame.width, height: frame.height - controlMinHeight - 2 * padding };
    const beside = { left: left - padding, top, width: padding, height: frame.height };
    return (
      <>
        <TVFocusGuideView
          destinations={[lastBrowsed]}
          pointerEvents="none"
          style={[styles.guide, above]}
          testID="mini-player-browse-exit-up"
        />
        <TVFocusGuideView
          destinations={[lastBrowsed]}
          pointerEvents="none"
          style={[styles.guide, beside]}
          testID="mini-player-browse-exit-left"
        />
      </>
    );
  }
  if (!target) return null;
  const bottom = insets.bottom + margin.tv;
  const entry = {
    top: 0,
    right: insets.right + margin.tv,
    height: height - bottom,
    width: BUTTONS * controlMinHeight + (BUTTONS - 1) * gap + 2 * padding,
  };
  return (
    <TVFocusGuideView
      destinations={[target]}
      pointerEvents="none"
      style={[styles.guide, entry]}
      testID="mini-player-entry"
    />
  );
}

const styles = StyleSheet.create({ guide: { position: 'absolute' } });
