/*
 * Lays items out in a horizontal rail with the metro theme's gutter; a slot defaults to a channel
 * tile plus the medium gap.
 */
import type { StyleProp, ViewStyle } from '../../ui/ui';
import { tvMetroTheme } from '../tokens/tvMetroTheme';
import { HorizontalRail, type RailItems } from './HorizontalRail';

const { spacing, tile } = tvMetroTheme;

export type TvMetroRowProps<T> = RailItems<T> & {
  /** Of one slot, gap included. */
  itemWidth?: number;
  style?: StyleProp<ViewStyle>;
  contentContainerStyle?: StyleProp<ViewStyle>;
};

/** A rail without a section around it. */
export function TvMetroRow<T>({ itemWidth, contentContainerStyle, ...items }: TvMetroRowProps<T>) {
  // The style stays in items and reaches the rail with the spread; the caller's content style
  // comes last, so it can override the vertical padding.
  return (
    <HorizontalRail
      {...items}
      contentStyle={[{ paddingVertical: spacing.sm }, contentContainerStyle]}
      gutter={spacing.lg}
      slotLength={itemWidth ?? tile.channelWidth + spacing.md}
    />
  );
}
