import { type ReactNode, useState } from 'react';
import { focus, spacing } from '../../core/theme/designTokens';
import {
  FixedList,
  type FixedListElement,
  type FixedListProps,
  type StyleProp,
  type ViewStyle,
} from '../../ui/ui';

export interface RailItems<T> {
  data: readonly T[];
  renderItem(info: { item: T; index: number }): ReactNode;
  /** The items say of what kind they are, not this function. */
  keyExtractor(item: NoInfer<T>, index: number): string;
}

type HorizontalRailProps<T> = RailItems<T> &
  Pick<FixedListProps<T>, 'initialScrollIndex'> & {
    /** Of one item, its gap included. */
    slotLength: number;
    /** Before the first and after the last item. */
    gutter: number;
    style?: StyleProp<ViewStyle>;
    contentStyle?: StyleProp<ViewStyle>;
  };

const BATCH = 6;
// The focus ring reaches over the edge of its item.
const ROOM_FOR_RING = focus.ringWidth + spacing.xs;

/** Items side by side. They are as long as their slot says and never measured. */
export function HorizontalRail<T>(props: HorizontalRailProps<T>) {
  const { slotLength, gutter, style, contentStyle, ...items } = props;
  // The list itself would put the first item at the very edge, without the room that the rail has before it.
  const [keepLeadingRoom] = useState(() => (list: FixedListElement | null) => {
    const offset = (items.initialScrollIndex ?? 0) * slotLength;
    if (offset > 0) list?.scrollToOffset({ offset, animated: false });
  });
  return (
    <FixedList
      {...items}
      ref={keepLeadingRoom}
      horizontal
      contentContainerStyle={[{ paddingHorizontal: gutter, paddingVertical: ROOM_FOR_RING }, contentStyle]}
      initialNumToRender={BATCH}
      itemLength={slotLength}
      maxToRenderPerBatch={BATCH}
      style={[{ scrollPadding: gutter }, style]}
      windowSize={5}
    />
  );
}
