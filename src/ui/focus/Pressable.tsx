import { type ComponentType, type ReactNode, useState } from 'react';
import {
  Pressable as PhonePressable,
  TouchableOpacity as PhoneTouchableOpacity,
  type StyleProp,
  type ViewStyle,
} from 'react-native';
import { deviceFacts } from '../../native/deviceFacts';
import { useLayoutEvents } from '../layout/useLayoutEvents';
import { BaseView, type ViewProps } from './BaseView';
import { toNodeProps } from './tvProps';
import { useFocusNode } from './useFocusNode';

export interface PressableState {
  focused: boolean;
  pressed: boolean;
  hovered: boolean;
}

export interface PressEvent {
  target?: unknown;
  nativeEvent?: object;
}

interface PressHandlers {
  onPress?: ((event: PressEvent) => void) | null;
  onLongPress?: ((event: PressEvent) => void) | null;
  onPressIn?: ((event: PressEvent) => void) | null;
  onPressOut?: ((event: PressEvent) => void) | null;
  delayLongPress?: number;
  hitSlop?: ViewProps['hitSlop'] | number;
}

export type PressableProps = Omit<ViewProps, 'style' | 'children' | 'hitSlop'> &
  PressHandlers & {
    style?: StyleProp<ViewStyle> | ((state: PressableState) => StyleProp<ViewStyle>);
    children?: ReactNode | ((state: PressableState) => ReactNode);
  };

export type TouchableOpacityProps = Omit<ViewProps, 'hitSlop'> & PressHandlers & { activeOpacity?: number };

/** Drawn as one view that the focus engine calls; the browser's own presses know no long press by key. */
function TvPressable(props: PressableProps) {
  const { style, children, focusable, onFocus, onBlur, onPress, onLongPress, onLayout, ref, ...rest } = props;
  const [focused, setFocused] = useState(false);
  const drawsState = typeof style === 'function' || typeof children === 'function';
  const isFocusable = focusable ?? !rest.disabled;
  const attach = useFocusNode(
    {
      ...toNodeProps(rest, isFocusable),
      onFocus(event) {
        setFocused(true);
        onFocus?.(event);
      },
      onBlur(event) {
        setFocused(false);
        onBlur?.(event);
      },
      onPress: onPress ?? undefined,
      onLongPress: onLongPress ?? undefined,
    },
    ref,
  );
  const state = { focused: drawsState && focused, pressed: false, hovered: false };
  return (
    <BaseView
      {...(rest as ViewProps)}
      // A browser takes the focus away from a button with this attribute.
      disabled={undefined}
      ref={useLayoutEvents(onLayout, attach)}
      style={typeof style === 'function' ? style(state) : style}
      tabIndex={isFocusable ? -1 : undefined}
    >
      {typeof children === 'function' ? children(state) : children}
    </BaseView>
  );
}
TvPressable.displayName = 'Pressable';

/** The finger still lies on the screen, and would press whatever the long press has brought under it. */
function ignoreRelease(): void {
  const ended = new AbortController();
  const options = { capture: true, signal: ended.signal };
  window.addEventListener('touchstart', () => ended.abort(), options);
  window.addEventListener(
    'touchend',
    (event) => {
      event.preventDefault();
      ended.abort();
    },
    { ...options, passive: false },
  );
}

function forFingers<Props extends PressHandlers & Pick<ViewProps, 'onLayout' | 'ref'>>(
  Touchable: ComponentType<Props>,
) {
  return function PhoneTouchable(props: Props) {
    const { onLongPress, onLayout, ref } = props;
    const attach = useLayoutEvents(onLayout, ref);
    const endWithIt = (event: PressEvent) => {
      ignoreRelease();
      onLongPress?.(event);
    };
    // The browser's own touchable is silent when only its place changes.
    return <Touchable {...props} ref={attach} onLayout={undefined} onLongPress={onLongPress && endWithIt} />;
  };
}

export const Pressable: ComponentType<PressableProps> = deviceFacts.isTV
  ? TvPressable
  : forFingers(PhonePressable as unknown as ComponentType<PressableProps>);

/** Dims when touched; on TV it is a pressable that does not. */
export const TouchableOpacity: ComponentType<TouchableOpacityProps> = deviceFacts.isTV
  ? (TvPressable as ComponentType<TouchableOpacityProps>)
  : forFingers(PhoneTouchableOpacity as unknown as ComponentType<TouchableOpacityProps>);
