import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { ActivityIndicator, MaterialIcon, StyleSheet, Text, View } from '../../ui/ui';

interface PlayerExternalPlaybackNoticeProps {
  pictureInPictureActive: boolean;
  airPlayActive: boolean;
  /** The picture is on its way back into the app. */
  restoringInline: boolean;
  /** For the small player. */
  compact: boolean;
}

/** In place of a picture that is shown elsewhere, or not yet here again. */
export function PlayerExternalPlaybackNotice(props: PlayerExternalPlaybackNoticeProps) {
  const { pictureInPictureActive, airPlayActive, compact } = props;
  const { t } = useTranslation();
  const { accent } = useTheme();
  const isElsewhere = pictureInPictureActive || airPlayActive;
  if (!isElsewhere && !props.restoringInline) return null;

  const place = pictureInPictureActive
    ? ({
        iconName: 'picture-in-picture-alt',
        message: t('player.pictureInPictureActive'),
        detail: t('player.pictureInPictureActiveDetail'),
      } as const)
    : ({
        iconName: 'airplay',
        message: t('player.airplayActive'),
        detail: t('player.airplayExternalPlaybackNoticeDetail'),
      } as const);
  const message = isElsewhere ? place.message : t('player.resumingPlayback');
  if (compact) {
    return (
      <View pointerEvents="none" style={[styles.layer, styles.compactLayer]}>
        {!isElsewhere && <ActivityIndicator color={accent} />}
        <Text numberOfLines={2} style={styles.compactMessage}>
          {message}
        </Text>
      </View>
    );
  }
  return (
    <View pointerEvents="none" style={styles.layer}>
      <View style={[styles.panel, { borderColor: accent }]}>
        {isElsewhere ? (
          <MaterialIcon color={colors.overlayText} name={place.iconName} size={42} />
        ) : (
          <ActivityIndicator color={accent} size="large" />
        )}
        <Text numberOfLines={3} style={styles.message}>
          {message}
        </Text>
        {isElsewhere && (
          <Text numberOfLines={3} style={styles.detail}>
            {place.detail}
          </Text>
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  layer: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    alignItems: 'center',
    justifyContent: 'center',
    padding: spacing.xl,
    backgroundColor: colors.videoBlack,
  },
  compactLayer: { gap: spacing.sm, padding: spacing.md },
  panel: {
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.md,
    width: '100%',
    maxWidth: 620,
    minHeight: isTV ? 240 : 190,
    padding: spacing.xl,
    borderWidth: 1,
    borderRadius: radii.md,
    backgroundColor: colors.overlayPanel,
  },
  message: {
    color: colors.overlayText,
    fontSize: isTV ? 30 : 22,
    lineHeight: isTV ? 38 : 28,
    fontWeight: '800',
    textAlign: 'center',
  },
  detail: {
    ...(isTV ? typography.subtitle : typography.body),
    color: colors.overlayTextSoft,
    textAlign: 'center',
  },
  compactMessage: {
    ...typography.caption,
    color: colors.overlayText,
    fontWeight: '700',
    textAlign: 'center',
  },
});
