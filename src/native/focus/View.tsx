/*
 * Chooses once, when the module loads, between the plain box and one for TV that describes itself
 * to useFocusNode if its props call for it.
 */
import type { ComponentType, Ref } from 'react';
import { View as PlainView, type ViewProps as PlainViewProps } from 'react-native';
import { deviceFacts } from '../deviceFacts';
import { type TvElement, type TvFocusProps, toNodeProps } from './tvProps';
import { useFocusNode } from './useFocusNode';

export type ViewProps = Omit<PlainViewProps, keyof TvFocusProps> &
  TvFocusProps & { ref?: Ref<TvElement>; inert?: boolean; tabIndex?: 0 | -1 };

const BaseView = PlainView as unknown as ComponentType<ViewProps>;

/**
 * A box with onFocus or onBlur alone gets no node.
 */
const matters = (props: TvFocusProps) =>
  props.focusable === true || props.onFocusCapture !== undefined || props.scrollSnapAlign !== undefined;

function TvView({ onFocus: _focus, onBlur: _blur, focusable, ref, ...rest }: ViewProps) {
  const all = { onFocus: _focus, onBlur: _blur, ...rest };
  const isFocusable = focusable === true;
  // The hook runs even with null, because React needs the same hooks in each render while
  // focusable may change.
  const attach = useFocusNode(
    matters({ ...all, focusable: isFocusable }) ? toNodeProps(all, isFocusable) : null,
    ref,
  );
  // Set after the spread, so on TV a caller's own tabIndex has no effect.
  return <BaseView {...rest} ref={attach as Ref<TvElement>} tabIndex={isFocusable ? -1 : undefined} />;
}
TvView.displayName = 'View';

/** A box. On TV it can hold focus when told to, and hear of focus inside it. */
export const View: ComponentType<ViewProps> = deviceFacts.isTV ? TvView : BaseView;
