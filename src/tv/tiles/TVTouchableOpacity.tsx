import { isTV } from '../../core/device/runtimePlatform';
import { TouchableOpacity, type TouchableOpacityProps } from '../../ui/ui';
import { TVPressable, type TVPressableProps } from './TVPressable';

export type TVTouchableOpacityProps = TouchableOpacityProps & Pick<TVPressableProps, 'enableTVFocusStyle'>;

/** Dims under a finger; a remote only moves the focus to it. */
export function TVTouchableOpacity({ activeOpacity, enableTVFocusStyle, ...props }: TVTouchableOpacityProps) {
  return isTV ? (
    <TVPressable {...props} enableTVFocusStyle={enableTVFocusStyle} />
  ) : (
    <TouchableOpacity {...props} activeOpacity={activeOpacity} focusable={undefined} />
  );
}
