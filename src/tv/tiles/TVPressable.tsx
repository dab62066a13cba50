import { useMemo } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { useTheme } from '../../core/theme/ThemeProvider';
import { Pressable, type PressableProps } from '../../ui/ui';
import { buildDefaultTVFocusStyle } from './buildDefaultTVFocusStyle';

export type TVPressableProps = PressableProps & {
  /** False: the element shows no outline when it has focus. */
  enableTVFocusStyle?: boolean;
};

/** A pressable that the remote reaches, outlined while it has focus unless its caller follows the focus itself. */
export function TVPressable({ enableTVFocusStyle = true, ...props }: TVPressableProps) {
  const { style, disabled, onFocus, onBlur } = props;
  const { accent } = useTheme();
  const focusStyle = useMemo(() => buildDefaultTVFocusStyle(accent), [accent]);
  const { focusable = !disabled, isTVSelectable = !disabled } = props;
  if (!isTV) return <Pressable {...props} focusable={undefined} />;
  const showsFocus =
    enableTVFocusStyle && !onFocus && !onBlur && !disabled && focusable !== false && isTVSelectable !== false;
  return (
    <Pressable
      {...props}
      focusable={focusable}
      isTVSelectable={isTVSelectable}
      style={
        showsFocus
          ? (state) => [typeof style === 'function' ? style(state) : style, state.focused && focusStyle]
          : style
      }
    />
  );
}
