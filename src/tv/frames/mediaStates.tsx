/*
 * Draws what stands where a list would be: an icon with a title and a message, or a spinner with
 * one line of text. Both go through one wrapper that fills the room its parent gives and centres
 * its content. A caller's style comes after the built-in one there, so it wins where the two
 * differ.
 */
import type { ReactNode } from 'react';
import { colors } from '../../core/theme/colors';
import { spacing, typography } from '../../core/theme/designTokens';
import {
  ActivityIndicator,
  MaterialIcon,
  type MaterialIconName,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from '../../ui/ui';
import { OptionalText } from '../tiles/OptionalText';

interface StateProps {
  title?: string;
  color?: string;
  style?: StyleProp<ViewStyle>;
}

const State = ({ style, children }: { style?: StyleProp<ViewStyle>; children: ReactNode }) => (
  <View style={[styles.state, style]}>{children}</View>
);

/** In place of a list that is empty. */
export function MediaEmptyState({
  title,
  message,
  icon = 'inbox',
  color = colors.textMuted,
  style,
}: StateProps & { message?: string; icon?: MaterialIconName }) {
  // One color tints the icon and both texts alike, while style reaches the frame alone.
  return (
    <State style={style}>
      <MaterialIcon name={icon} color={color} size={42} />
      <OptionalText style={[styles.title, { color }]}>{title}</OptionalText>
      <OptionalText style={[styles.caption, { color }]}>{message}</OptionalText>
    </State>
  );
}

/** In place of a list that still loads. */
export function MediaLoadingState({
  title,
  accent = colors.accent,
  color = colors.textMuted,
  style,
}: StateProps & { accent?: string }) {
  // Here color is for the text only, as the spinner follows accent. The title is set in the
  // smaller caption style.
  return (
    <State style={style}>
      <ActivityIndicator color={accent} />
      <OptionalText style={[styles.caption, { color }]}>{title}</OptionalText>
    </State>
  );
}

const styles = StyleSheet.create({
  state: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: spacing.xl },
  title: { ...typography.subtitle, marginTop: spacing.md, textAlign: 'center' },
  caption: { ...typography.caption, marginTop: spacing.sm, textAlign: 'center' },
});
