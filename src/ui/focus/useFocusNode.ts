import { type Ref, useCallback, useContext, useEffect, useInsertionEffect, useRef } from 'react';
import { setRef } from '../setRef';
import { FocusNode, type FocusNodeProps } from './FocusNode';
import { bindView } from './pageFocus';
import { FocusRootContext, focusEngine } from './remote';
import { tagOf } from './tagOf';
import type { TvElement } from './tvProps';

/** What elements offer on TV; `focus` would else scroll, and knows neither layers nor traps. */
function addFocusMethods(element: HTMLElement, node: FocusNode): void {
  const request = () => focusEngine.request(node);
  const setNativeProps = (props: { hasTVPreferredFocus?: boolean; text?: string }) => {
    if (props.hasTVPreferredFocus === true) request();
    if (props.text !== undefined && element instanceof HTMLInputElement) element.value = props.text;
  };
  Object.assign(element, {
    focus: request,
    requestTVFocus: request,
    blur: () => focusEngine.blur(node),
    setNativeProps,
  });
}

function attach(node: FocusNode, element: HTMLElement): void {
  addFocusMethods(element, node);
  if (node.mounted) return;
  node.view = element;
  node.tag = tagOf(element) ?? 0;
  bindView(element, node);
  focusEngine.mount(node);
}

/**
 * Ties a view to the focus engine while `props` are given, and hands its element on to the caller's reference.
 * The view is known until it unmounts: a reference callback that changes is null in between.
 */
export function useFocusNode(props: FocusNodeProps | null, ref?: Ref<TvElement>) {
  const root = useContext(FocusRootContext);
  const nodeRef = useRef<FocusNode | null>(null);
  const elementRef = useRef<HTMLElement | null>(null);

  // Before any layout effect of the commit, so that those see every element as it is now.
  useInsertionEffect(() => {
    if (props && !nodeRef.current) {
      nodeRef.current = new FocusNode(root);
      nodeRef.current.props = props;
      if (elementRef.current) attach(nodeRef.current, elementRef.current);
    } else if (nodeRef.current) focusEngine.update(nodeRef.current, props ?? {});
  });
  useInsertionEffect(
    () => () => {
      if (nodeRef.current) focusEngine.unmount(nodeRef.current);
    },
    [],
  );

  const wantsFocus = props?.preferred === true && props.focusable === true;
  useEffect(() => {
    if (wantsFocus && nodeRef.current) focusEngine.requestPreferred(nodeRef.current);
  }, [wantsFocus]);

  return useCallback(
    (view: TvElement | null) => {
      const element = view as HTMLElement | null;
      elementRef.current = element ?? elementRef.current;
      if (element && nodeRef.current) attach(nodeRef.current, element);
      setRef(ref, view);
    },
    [ref],
  );
}
