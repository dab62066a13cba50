/*
 * Chooses once, when the module loads, between the plain scroll view and one for TV that also
 * registers a focus node. The TV one renders the same plain view and hands it the ref from
 * useFocusNode, which receives the caller's ref.
 */
import { type ComponentType, type Ref, useMemo } from 'react';
import { ScrollView as PlainScrollView, type ScrollViewProps as PlainScrollViewProps } from 'react-native';
import { deviceFacts } from '../deviceFacts';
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

/**
 * The focus handlers go to the node alone; the plain view gets every other prop.
 */
function TvScrollView({ ref, onFocus, onBlur, ...props }: ScrollViewProps) {
  const horizontal = props.horizontal === true;
  // Renders share one object; a change of direction makes a new one, with `unmounted` null again.
  const scroller = useMemo(() => ({ horizontal, unmounted: null }), [horizontal]);
  const attach = useFocusNode(
    { ...toNodeProps({ ...props, onFocus, onBlur }, false), scroller },
    ref as Ref<TvElement>,
  );
  return <BaseScrollView {...props} ref={attach as Ref<ScrollViewElement>} />;
}
TvScrollView.displayName = 'ScrollView';

/** Scrolls by touch or wheel, by its handle, and on TV with the focus inside it. */
export const ScrollView: ComponentType<ScrollViewProps> = deviceFacts.isTV ? TvScrollView : BaseScrollView;
