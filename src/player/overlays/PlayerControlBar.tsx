import { type ReactNode, useEffect, useRef, useState } from 'react';
import { colors } from '../../core/theme/colors';
import { radii, spacing } from '../../core/theme/designTokens';
import { playerLayout } from '../../core/theme/layoutTokens';
import {
  ScrollView,
  type ScrollViewElement,
  StyleSheet,
  Text,
  TVFocusGuideView,
  type TvElement,
  View,
} from '../../ui/ui';
import { overlayLayers } from './playerLayers';
import { type ControlBarLayout, resolvePlayerControlBarScrollOffset } from './resolvePlayerControlBarLayout';
import { tvActions } from './tvActions';

const { contentPadding } = playerLayout.controlBar;

export interface PlayerControlBarProps {
  children: ReactNode;
  layout: ControlBarLayout;
  /** Where focus goes that enters the bar. */
  destinations?: TvElement[];
  /** The way to the channel before lies above. */
  allowUpExit: boolean;
  /** A seek bar lies below. */
  allowDownExit: boolean;
  /** A panel lies over it. The buttons stay, and with them the links to them. */
  hidden: boolean;
  focusedActionIndex: number;
  /** What the focused action is called: the buttons show icons alone. */
  focusedLabel?: string;
}

/** The actions of the player on a television, in one row that the focus leaves up and down alone. */
export function PlayerControlBar(props: PlayerControlBarProps) {
  const { layout, hidden, children, focusedActionIndex } = props;
  const { controlBarBottom: bottom, horizontalInset, maxWidth, requiresHorizontalScroller } = layout;
  const scroller = useRef<ScrollViewElement>(null);
  const [contentWidth, setContentWidth] = useState(0);
  useEffect(() => {
    if (!requiresHorizontalScroller || contentWidth === 0) return;
    const offset = resolvePlayerControlBarScrollOffset({
      viewportWidth: maxWidth,
      contentWidth,
      focusedIndex: focusedActionIndex,
      actionWidth: tvActions.compactActionWidth,
      actionGap: tvActions.actionGap,
      focusPadding: contentPadding,
    });
    scroller.current?.scrollTo({ x: offset, animated: true });
  }, [requiresHorizontalScroller, maxWidth, contentWidth, focusedActionIndex]);

  const row = (
    <View onLayout={({ nativeEvent }) => setContentWidth(nativeEvent.layout.width)} style={styles.row}>
      {children}
    </View>
  );
  return (
    <View
      pointerEvents={hidden ? 'none' : 'box-none'}
      style={[
        styles.frame,
        { bottom, left: horizontalInset, right: horizontalInset },
        hidden && styles.hidden,
      ]}
    >
      <TVFocusGuideView
        autoFocus
        destinations={hidden ? undefined : props.destinations}
        style={[styles.bar, { maxWidth }, requiresHorizontalScroller && { width: maxWidth }]}
        testID="player-control-bar"
        trapFocusDown={!props.allowDownExit}
        trapFocusLeft
        trapFocusRight
        trapFocusUp={!props.allowUpExit}
      >
        {requiresHorizontalScroller ? (
          <ScrollView ref={scroller} horizontal showsHorizontalScrollIndicator={false}>
            {row}
          </ScrollView>
        ) : (
          row
        )}
      </TVFocusGuideView>
      <View aria-hidden pointerEvents="none" style={styles.caption} testID="player-action-caption">
        {props.focusedLabel && (
          <Text numberOfLines={1} style={styles.captionText}>
            {props.focusedLabel}
          </Text>
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { position: 'absolute', zIndex: overlayLayers.controlBar, alignItems: 'center' },
  hidden: { opacity: 0 },
  bar: { borderRadius: radii.pill, overflow: 'hidden', backgroundColor: colors.overlayBar },
  row: { flexDirection: 'row', padding: contentPadding, alignSelf: 'flex-start' },
  caption: {
    width: '100%',
    height: tvActions.focusedLabelHeight,
    alignItems: 'center',
    justifyContent: 'center',
  },
  captionText: {
    maxWidth: '100%',
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
    borderRadius: radii.pill,
    backgroundColor: colors.overlayBar,
    color: colors.overlayText,
    fontSize: 16,
    lineHeight: 21,
    fontWeight: '700',
  },
});
