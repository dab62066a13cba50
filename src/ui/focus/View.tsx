import type { ComponentType } from 'react';
import { deviceFacts } from '../../native/deviceFacts';
import { useLayoutEvents } from '../layout/useLayoutEvents';
import { BaseView, type ViewProps } from './BaseView';
import { toNodeProps } from './tvProps';
import { useFocusNode } from './useFocusNode';

function TvView({ onFocus, onBlur, onLayout, focusable, ref, ...props }: ViewProps) {
  const isFocusable = focusable === true;
  const matters = isFocusable || props.onFocusCapture !== undefined || props.scrollSnapAlign !== undefined;
  const node = matters ? toNodeProps({ ...props, onFocus, onBlur }, isFocusable) : null;
  const attach = useLayoutEvents(onLayout, useFocusNode(node, ref));
  return <BaseView {...props} ref={attach} tabIndex={isFocusable ? -1 : undefined} />;
}
TvView.displayName = 'View';

function PhoneView({ onLayout, ref, ...props }: ViewProps) {
  return <BaseView {...props} ref={useLayoutEvents(onLayout, ref)} />;
}
PhoneView.displayName = 'View';

/** A box. On TV it can hold focus when told to, and hear of focus inside it. */
export const View: ComponentType<ViewProps> = deviceFacts.isTV ? TvView : PhoneView;
