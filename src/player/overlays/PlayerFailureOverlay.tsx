import { isTV } from '../../core/device/runtimePlatform';
import { withAlpha } from '../../core/theme/colorContrast';
import { colors } from '../../core/theme/colors';
import { radii, shadows, spacing } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { MaterialIcon, ScrollView, StyleSheet, Text, TVFocusGuideView, View } from '../../ui/ui';
import { PlayerActionButton } from './PlayerActionButton';
import { playerLayers } from './playerLayers';

export interface PlayerFailureOverlayProps {
  title: string;
  message: string;
  /** Other versions of what does not play. */
  alternatives: readonly { id: string; label: string }[];
  alternativesLabel: string;
  retryLabel: string;
  backLabel: string;
  onRetry(): void;
  onBack(): void;
  onSelectAlternative(id: string): void;
}

const TRAPS = { trapFocusUp: true, trapFocusDown: true, trapFocusLeft: true, trapFocusRight: true };

/** Takes the picture's place when playback has failed, and on a television all keys but back. */
export function PlayerFailureOverlay(props: PlayerFailureOverlayProps) {
  const { accent, accentText } = useTheme();
  const { alternatives } = props;
  return (
    <TVFocusGuideView autoFocus {...TRAPS} style={styles.layer} testID="player-failure">
      <ScrollView
        accessibilityLiveRegion="assertive"
        contentContainerStyle={styles.content}
        style={[styles.panel, { borderColor: accent }]}
      >
        <View style={[styles.icon, { backgroundColor: withAlpha(accent, 0.2) }]}>
          <MaterialIcon color={colors.overlayText} name="error-outline" size={32} />
        </View>
        <Text style={styles.title}>{props.title}</Text>
        <Text numberOfLines={3} style={styles.message}>
          {props.message}
        </Text>
        {alternatives.length > 0 && (
          <View style={styles.alternatives}>
            <Text style={styles.heading}>{props.alternativesLabel}</Text>
            {alternatives.map(({ id, label }) => (
              <PlayerActionButton
                key={id}
                accessibilityLabel={label}
                iconName="swap-horiz"
                iconSize={20}
                label={label}
                onPress={() => props.onSelectAlternative(id)}
                style={[styles.button, styles.alternative]}
              />
            ))}
          </View>
        )}
        <View style={styles.actions}>
          <PlayerActionButton
            accessibilityLabel={props.retryLabel}
            hasTVPreferredFocus
            // The ring says it on a television, and takes the colour below the text away.
            iconColor={isTV ? undefined : accentText}
            iconName="refresh"
            iconSize={20}
            label={props.retryLabel}
            onPress={props.onRetry}
            style={[styles.button, !isTV && { backgroundColor: accent }]}
          />
          {!isTV && (
            <PlayerActionButton
              accessibilityLabel={props.backLabel}
              iconName="arrow-back"
              iconSize={20}
              label={props.backLabel}
              onPress={props.onBack}
              style={styles.button}
            />
          )}
        </View>
      </ScrollView>
    </TVFocusGuideView>
  );
}

const styles = StyleSheet.create({
  layer: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    zIndex: playerLayers.failure,
    alignItems: 'center',
    justifyContent: 'center',
    padding: spacing.xl,
    backgroundColor: colors.scrim80,
  },
  // A phone on its side is lower than a panel with other versions.
  panel: {
    flexGrow: 0,
    width: '100%',
    maxWidth: isTV ? 620 : 480,
    borderWidth: 1,
    borderRadius: radii.lg,
    backgroundColor: colors.overlayPanelStrong,
    ...shadows.modal,
  },
  content: { alignItems: 'center', padding: isTV ? spacing.xxl : spacing.xl },
  icon: {
    width: isTV ? 70 : 56,
    height: isTV ? 70 : 56,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.pill,
  },
  title: {
    marginTop: spacing.md,
    color: colors.overlayText,
    fontSize: 22,
    lineHeight: 28,
    fontWeight: '800',
    textAlign: 'center',
  },
  message: {
    marginTop: spacing.xs,
    color: colors.overlayTextSoft,
    fontSize: 16,
    lineHeight: 23,
    textAlign: 'center',
  },
  alternatives: { alignSelf: 'stretch', marginTop: spacing.lg, gap: spacing.sm },
  heading: { color: colors.overlayTextSoft, fontSize: 14, lineHeight: 19, fontWeight: '600' },
  actions: {
    alignSelf: isTV ? 'center' : 'stretch',
    flexDirection: isTV ? 'row' : 'column',
    marginTop: spacing.lg,
    gap: spacing.md,
  },
  button: {
    minWidth: isTV ? 184 : undefined,
    minHeight: isTV ? 50 : 48,
    paddingHorizontal: spacing.lg,
    borderRadius: radii.md,
    backgroundColor: colors.overlayControl,
  },
  alternative: { alignSelf: 'stretch', minHeight: isTV ? 44 : 48, justifyContent: 'flex-start' },
});
