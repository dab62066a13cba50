/*
 * Keeps the active tab of a sideways scrolling row in view and draws a chevron at each edge beyond
 * which the row goes on. The children get `place` and report where each tab lies; these places,
 * the visible width and the active tab drive an effect that scrolls when needed. Scroll events and
 * that effect both write the offset, and the chevrons follow from it.
 */
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import {
  MaterialIcon,
  ScrollView,
  type ScrollViewElement,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from '../ui/ui';
import { resolveTabRowCues, resolveTabRowOffset } from './tabRowScroll';

export type PlaceTab = (tab: string, x: number, width: number) => void;

interface TabRowProps {
  activeTab: string;
  /** So much of its neighbours stays in view beside the active tab. */
  margin: number;
  cueColor: string;
  /** What the row lies on. */
  backgroundColor: string;
  style?: StyleProp<ViewStyle>;
  contentContainerStyle?: StyleProp<ViewStyle>;
  /** The tabs, which tell where they lie. */
  children(place: PlaceTab): ReactNode;
}

type Places = ReadonlyMap<string, { x: number; width: number }>;

/** The tabs of a phone, in a row that shows where it goes on, and keeps the active one in view. */
export function TabRow({ activeTab, margin, style, contentContainerStyle, children, ...look }: TabRowProps) {
  const scroller = useRef<ScrollViewElement>(null);
  const [offset, setOffset] = useState(0);
  const [visibleWidth, setVisibleWidth] = useState(0);
  const [contentWidth, setContentWidth] = useState(0);
  const [places, setPlaces] = useState<Places>(new Map());
  // The effect reads the offset from here, not from the state. If it depended on the state, every
  // scroll by hand would run it and pull the row back to the active tab.
  const newestOffset = useRef(0);

  const place = useCallback<PlaceTab>((tab, x, width) => {
    setPlaces((known) => {
      const old = known.get(tab);
      // The same map comes back when nothing has changed, so a repeated report neither renders
      // again nor runs the effect. For a new tab `old?.x` is undefined and differs from `x`, so
      // `old.width` is not read.
      return old?.x === x && old.width === width ? known : new Map(known).set(tab, { x, width });
    });
  }, []);
  const moveTo = (x: number) => {
    newestOffset.current = x;
    setOffset(x);
  };
  useEffect(() => {
    const active = places.get(activeTab);
    // Tabs and row are measured after the first render. The effect runs again when either measure
    // arrives, since it depends on both.
    if (!active || visibleWidth === 0) return;
    const x = resolveTabRowOffset({ offset: newestOffset.current, visibleWidth }, active, margin);
    if (x === null) return;
    scroller.current?.scrollTo({ x, animated: true });
    // Noted at once, without waiting for scroll events: if the tab changes again during the
    // animation, the next move is worked out from where the row is going.
    newestOffset.current = x;
    setOffset(x);
  }, [activeTab, places, visibleWidth, margin]);

  const cues = resolveTabRowCues({ offset, visibleWidth, contentWidth });
  return (
    <View style={style}>
      <ScrollView
        ref={scroller}
        accessibilityRole="tablist"
        contentContainerStyle={contentContainerStyle}
        horizontal
        onContentSizeChange={setContentWidth}
        onLayout={({ nativeEvent }) => setVisibleWidth(nativeEvent.layout.width)}
        onScroll={({ nativeEvent }) => moveTo(nativeEvent.contentOffset.x)}
        scrollEventThrottle={16}
        showsHorizontalScrollIndicator={false}
      >
        {children(place)}
      </ScrollView>
      {cues.left && <Cue {...look} side="left" />}
      {cues.right && <Cue {...look} side="right" />}
    </View>
  );
}

type CueProps = Pick<TabRowProps, 'cueColor' | 'backgroundColor'> & { side: 'left' | 'right' };

/** A press on it reaches the tab below. */
const Cue = ({ side, cueColor, backgroundColor }: CueProps) => (
  <View pointerEvents="none" style={[styles.cue, { [side]: 0, backgroundColor }]}>
    <MaterialIcon color={cueColor} name={`chevron-${side}`} size={20} />
  </View>
);

const styles = StyleSheet.create({
  cue: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    width: 22,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
