/*
 * Frames a screen with two nested views: the outer one fills the space with the background colour,
 * the inner one holds the children and keeps them off the edges. The padding adds device insets to
 * a fixed TV margin, so the background still reaches the rim.
 */
import type { ReactNode } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing } from '../../core/theme/designTokens';
import {
  type StyleProp,
  StyleSheet,
  useWindowFacts,
  View,
  type ViewProps,
  type ViewStyle,
} from '../../ui/ui';

type Edge = 'top' | 'left' | 'right' | 'bottom';

export interface AppScreenProps {
  children?: ReactNode;
  style?: StyleProp<ViewStyle>;
  contentStyle?: StyleProp<ViewStyle>;
  tvSafePadding?: boolean;
  /** The edges on which the content keeps clear of the device's insets; all unless given. */
  edges?: readonly Edge[];
  /**
   * Applied to both views, so the frame and its content treat touches alike.
   */
  pointerEvents?: ViewProps['pointerEvents'];
}

const ALL_EDGES: readonly Edge[] = ['top', 'left', 'right', 'bottom'];

export function AppScreen(props: AppScreenProps) {
  const { tvSafePadding = true, edges = ALL_EDGES, pointerEvents } = props;
  const { insets } = useWindowFacts();
  // On TV, turning `tvSafePadding` off drops the insets too, even for edges that were passed in.
  const safeEdges = isTV && !tvSafePadding ? [] : edges;
  const tvPadding = isTV && tvSafePadding ? { across: spacing.xxxl, upright: spacing.xxl } : NO_PADDING;
  // An edge left out counts as 0, yet on TV it still gets the fixed margin below.
  const inset = (edge: Edge) => (safeEdges.includes(edge) ? insets[edge] : 0);
  const padding = {
    paddingTop: inset('top') + tvPadding.upright,
    paddingBottom: inset('bottom') + tvPadding.upright,
    paddingLeft: inset('left') + tvPadding.across,
    paddingRight: inset('right') + tvPadding.across,
  };
  return (
    <View pointerEvents={pointerEvents} style={[styles.screen, props.style]}>
      <View pointerEvents={pointerEvents} style={[styles.content, padding, props.contentStyle]}>
        {props.children}
      </View>
    </View>
  );
}

const NO_PADDING = { across: 0, upright: 0 };

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.bg },
  content: { flex: 1 },
});
