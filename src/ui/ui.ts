/** The one door to everything that draws or moves focus. Screens and the kit import nothing from react-native. */
export {
  ActivityIndicator,
  type GestureResponderEvent,
  type ImageStyle,
  type LayoutChangeEvent,
  PixelRatio,
  type StyleProp,
  StyleSheet,
  Switch,
  type TextStyle,
  type ViewStyle,
} from 'react-native';
export { announce } from './accessibility/announce';
export { isMotionReduced, onReducedMotionChange, useReducedMotion } from './accessibility/useReducedMotion';
export { AnimatedValue, type AnimationStep } from './animation/AnimatedValue';
export { AnimatedView, type AnimatedViewProps } from './animation/AnimatedView';
export { type AlertButton, type AlertOptions, showAlert } from './dialogs/showAlert';
export type { ViewProps } from './focus/BaseView';
export type { FocusChangeEvent } from './focus/FocusNode';
export type { Direction } from './focus/facingRect';
export { FOCUS_OUTLINE_REACH, focusOutline } from './focus/focusOutline';
export { isFocusNowhere } from './focus/isFocusNowhere';
export { Modal, type ModalProps } from './focus/Modal';
export {
  Pressable,
  type PressableProps,
  type PressableState,
  type PressEvent,
  TouchableOpacity,
  type TouchableOpacityProps,
} from './focus/Pressable';
export type { RemoteEvent } from './focus/RemoteControl';
export { pressRemoteKey } from './focus/remote';
export { ScrollView, type ScrollViewElement, type ScrollViewProps } from './focus/ScrollView';
export { TextInput, type TextInputElement, type TextInputProps } from './focus/TextInput';
export { TVFocusGuideView, type TVFocusGuideViewProps } from './focus/TVFocusGuideView';
export { tagOf } from './focus/tagOf';
export type { TvElement, TvFocusProps } from './focus/tvProps';
export { useDigitKeys } from './focus/useDigitKeys';
export { useFocusWatcher } from './focus/useFocusWatcher';
export { useHardwareBack } from './focus/useHardwareBack';
export { useRemoteEvents } from './focus/useRemoteEvents';
export { View } from './focus/View';
export { MaterialIcon, type MaterialIconName, type MaterialIconProps } from './icons/MaterialIcon';
export {
  type ContentFit,
  Image,
  type ImageProps,
  type ImageSource,
  imageAddress,
} from './images/Image';
export { type Keyboard, keyboard } from './keyboard/keyboard';
export { drawBeforePaint } from './layout/drawBeforePaint';
export { FixedList, type FixedListElement, type FixedListProps } from './lists/FixedList';
export { RefreshControl, type RefreshControlProps } from './lists/RefreshControl';
export type { ScrollEvent } from './lists/useScrollReports';
export { NavigationStack, type NavigationStackProps, RouteScope } from './navigation/NavigationStack';
export { type RootNavigation, rootNavigation } from './navigation/rootNavigation';
export {
  useFocusEffect,
  useIsFocused,
  useNavigation,
  useRemovalHold,
  useRoute,
} from './navigation/routeContext';
export type { ScreenNavigation } from './navigation/ScreenNavigation';
export type { Route } from './navigation/stackState';
export {
  VLPlayerKitView,
  type VLPlayerKitViewElement,
  type VLPlayerKitViewProps,
} from './playerKit/VLPlayerKitView';
export { Text, type TextProps } from './text/Text';
export { onScreenSizeChange, screenSize, useWindowFacts, type WindowFacts } from './useWindowFacts';
export { Subtitles } from './video/Subtitles';
export {
  SystemVideoView,
  type SystemVideoViewHandle,
  type SystemVideoViewProps,
} from './video/SystemVideoView';
export { usePlayRequests } from './video/usePlayRequests';
export { useSystemPlayer } from './video/useSystemPlayer';
