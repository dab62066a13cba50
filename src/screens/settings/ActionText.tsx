import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { StyleSheet, Text } from '../../ui/ui';

interface ActionTextProps {
  children: string;
  /** The accent unless given. */
  tone?: 'danger' | 'textDim';
}

/** At the end of a row: its value, or what a press does. */
export function ActionText({ children, tone }: ActionTextProps) {
  const { accent } = useTheme();
  const { typography: sizes } = useTvPlatformMetrics();
  const size = isTV ? textSize(sizes.bodyLarge) : typography.body;
  return (
    <Text numberOfLines={2} style={[size, styles.text, { color: tone ? colors[tone] : accent }]}>
      {children}
    </Text>
  );
}

const styles = StyleSheet.create({ text: { flexShrink: 1, fontWeight: '600', textAlign: 'right' } });
