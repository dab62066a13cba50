/*
 * Draws the coloured column around a category list, with an optional header of one line above its
 * children. Colours come from the palette and sizes from the metrics, both handed in by the
 * caller. MediaCategoryList works them out and puts its scrolling list inside.
 */
import type { ReactNode } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import {
  type StyleProp,
  StyleSheet,
  Text,
  TVFocusGuideView,
  type TVFocusGuideViewProps,
  View,
  type ViewStyle,
} from '../../ui/ui';
import { MEDIA_CATEGORY_LIST_ID, type MediaCategoryMetrics } from './mediaCategoryMetrics';
import type { useMediaCategoryLook } from './useMediaCategoryLook';

export type CategoryPaneTraps = Pick<
  TVFocusGuideViewProps,
  'trapFocusUp' | 'trapFocusDown' | 'trapFocusLeft' | 'trapFocusRight'
>;

export interface CategoryPaneProps extends CategoryPaneTraps {
  /** Without one there is no header. */
  title?: string;
  palette: ReturnType<typeof useMediaCategoryLook>['palette'];
  metrics: MediaCategoryMetrics;
  /** As wide as its parent, without a border. */
  compact?: boolean;
  /**
   * Has no effect when compact is set.
   */
  width?: number;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** The titled frame around a list of categories. */
export function CategoryPane(props: CategoryPaneProps) {
  // What is left over goes to the focus guide on TV, so a new prop must be taken out by name here
  // or it ends up there.
  const { title, palette, metrics, compact = false, width, style, children, ...traps } = props;
  const place = compact ? styles.compact : { width, borderRightWidth: 1, borderRightColor: palette.border };
  const header = {
    paddingHorizontal: metrics.headerPaddingHorizontal,
    paddingVertical: metrics.headerPaddingVertical,
    borderBottomColor: palette.border,
  };
  const text = {
    color: palette.text,
    fontSize: metrics.headerFontSize,
    lineHeight: metrics.headerLineHeight,
  };
  // The caller's style comes last and can override background, width and border. An empty title
  // still draws the header, as only undefined leaves it out.
  return (
    <TVFocusGuideView
      {...(isTV && traps)}
      testID={MEDIA_CATEGORY_LIST_ID}
      style={[styles.pane, { backgroundColor: palette.surface }, place, style]}
    >
      {title !== undefined && (
        <View style={[styles.header, header]}>
          <Text numberOfLines={1} style={[styles.title, text]}>
            {title}
          </Text>
        </View>
      )}
      {children}
    </TVFocusGuideView>
  );
}

/**
 * Without the zero shrink, wide content beside the pane could squeeze it below its width.
 */
const styles = StyleSheet.create({
  pane: { flexShrink: 0 },
  compact: { flex: 1, width: '100%' },
  header: { minHeight: 42, justifyContent: 'center', borderBottomWidth: 1 },
  title: { fontWeight: '800', letterSpacing: 0 },
});
