import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { ActivityIndicator, MaterialIcon, StyleSheet, Text, View } from '../../ui/ui';
import { playerLayers } from './playerLayers';

interface PlayerNoticeBannerProps {
  message: string | null;
  top: number;
  /** It tells of something that goes on. */
  loading?: boolean;
}

/** A short message near the top of the picture. */
export function PlayerNoticeBanner({ message, top, loading }: PlayerNoticeBannerProps) {
  const { accent } = useTheme();
  if (!message) return null;
  return (
    <View pointerEvents="none" style={[styles.line, { top }]}>
      <View
        accessibilityLiveRegion="polite"
        style={[styles.banner, { borderColor: accent }]}
        testID="player-notice"
      >
        {loading ? (
          <ActivityIndicator color={accent} />
        ) : (
          <MaterialIcon color={colors.overlayText} name="info" size={18} />
        )}
        <Text numberOfLines={2} style={styles.message}>
          {message}
        </Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  line: { position: 'absolute', right: 0, left: 0, zIndex: playerLayers.notice, alignItems: 'center' },
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    maxWidth: isTV ? 620 : '86%',
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.md,
    borderWidth: 1,
    borderRadius: radii.md,
    backgroundColor: colors.overlayPanel,
  },
  message: { ...typography.caption, flexShrink: 1, color: colors.overlayText, fontWeight: '700' },
});
