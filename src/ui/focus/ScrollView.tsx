import { type ComponentType, type Ref, useCallback, useMemo, useRef } from 'react';
import {
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  ScrollView as PlainScrollView,
  type ScrollViewProps as PlainScrollViewProps,
} from 'react-native';
import { deviceFacts } from '../../native/deviceFacts';
import { useScrollEnds } from '../lists/useScrollEnds';
import { setRef } from '../setRef';
import { FOCUS_OUTLINE_REACH } from './focusOutline';
import { type TvElement, type TvFocusProps, toNodeProps } from './tvProps';
import { useFocusNode } from './useFocusNode';

export interface ScrollViewElement extends TvElement {
  /** Animated unless told otherwise. */
  scrollTo(to: { x?: number; y?: number; animated?: boolean }): void;
  scrollToEnd(options?: { animated?: boolean }): void;
}

export type ScrollViewProps = Omit<PlainScrollViewProps, keyof TvFocusProps> &
  TvFocusProps & { ref?: Ref<ScrollViewElement> };

const BaseScrollView = PlainScrollView as unknown as ComponentType<ScrollViewProps>;

function PhoneScrollView({ onScrollEndDrag, onMomentumScrollEnd, ref, ...props }: ScrollViewProps) {
  const scroller = useRef<ScrollViewElement>(null);
  const event = () => scrollEventOf(scroller.current as unknown as HTMLElement);
  useScrollEnds(scroller, {
    onDragEnd: () => onScrollEndDrag?.(event()),
    onRest: () => onMomentumScrollEnd?.(event()),
  });
  const attach = useCallback(
    (element: ScrollViewElement | null) => {
      scroller.current = element;
      setRef(ref, element);
    },
    [ref],
  );
  return <BaseScrollView {...props} ref={attach} />;
}
PhoneScrollView.displayName = 'ScrollView';

function scrollEventOf(view: HTMLElement): NativeSyntheticEvent<NativeScrollEvent> {
  const nativeEvent = {
    contentOffset: { x: view.scrollLeft, y: view.scrollTop },
    contentSize: { width: view.scrollWidth, height: view.scrollHeight },
    layoutMeasurement: { width: view.clientWidth, height: view.clientHeight },
  };
  return { nativeEvent } as NativeSyntheticEvent<NativeScrollEvent>;
}

function TvScrollView({ ref, onFocus, onBlur, ...props }: ScrollViewProps) {
  const horizontal = props.horizontal === true;
  const scroller = useMemo(() => ({ horizontal, unmounted: null }), [horizontal]);
  const attach = useFocusNode(
    { ...toNodeProps({ ...props, onFocus, onBlur }, false), scroller },
    ref as Ref<TvElement>,
  );
  return (
    <BaseScrollView
      {...props}
      ref={attach as Ref<ScrollViewElement>}
      style={[{ scrollPadding: FOCUS_OUTLINE_REACH }, props.style]}
    />
  );
}
TvScrollView.displayName = 'ScrollView';

/** Scrolls by touch or wheel, by its handle, and on TV with the focus inside it. */
export const ScrollView: ComponentType<ScrollViewProps> = deviceFacts.isTV ? TvScrollView : PhoneScrollView;
