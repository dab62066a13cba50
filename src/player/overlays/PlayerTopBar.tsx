import type { ReactNode, RefObject } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii, spacing } from '../../core/theme/designTokens';
import { StyleSheet, Text, type TvElement, View } from '../../ui/ui';
import { PlayerActionButton } from './PlayerActionButton';
import { overlayLayers } from './playerLayers';

export interface PlayerTopBarProps {
  paddingTop: number;
  paddingLeft: number;
  paddingRight: number;
  backButtonRef: RefObject<TvElement | null>;
  hasPreviousChannel: boolean;
  playbackStatus: 'failed' | 'reconnecting' | 'buffering' | 'paused' | 'playing';
  /** What the badge says while all is well. */
  playingLabel: string;
  /** At the right end. */
  actions?: ReactNode;
  tvFocusEnabled: boolean;
  onBack(): void;
  onPreviousChannel(): void;
}

const BADGES = {
  failed: { key: 'playbackFailed', color: colors.dangerOverlay },
  reconnecting: { key: 'playbackReconnecting', color: colors.warningOverlay },
  buffering: { key: 'playbackBuffering', color: colors.warningOverlay },
  paused: { key: 'player.pause', color: colors.warningOverlay },
  playing: { key: null, color: colors.successOverlay },
} as const;

/** The way out, the channel before, and how playback is doing. A remote has a key for the way out. */
export function PlayerTopBar(props: PlayerTopBarProps) {
  const { t } = useTranslation();
  const { paddingTop, paddingLeft, paddingRight, tvFocusEnabled } = props;
  const badge = BADGES[props.playbackStatus];
  return (
    <View pointerEvents="box-none" style={[styles.bar, { paddingTop, paddingLeft, paddingRight }]}>
      {!isTV && (
        <PlayerActionButton
          ref={props.backButtonRef}
          accessibilityLabel={t('back')}
          iconName="arrow-back"
          iconSize={24}
          onPress={props.onBack}
          style={styles.button}
        />
      )}
      {props.hasPreviousChannel && (
        <PlayerActionButton
          accessibilityLabel={t('lastChannel')}
          focusable={tvFocusEnabled}
          iconName="history"
          iconSize={22}
          isTVSelectable={tvFocusEnabled}
          onPress={props.onPreviousChannel}
          style={styles.button}
        />
      )}
      <View style={styles.badge}>
        <Text numberOfLines={1} style={[styles.badgeText, { backgroundColor: badge.color }]}>
          {badge.key ? t(badge.key) : props.playingLabel}
        </Text>
      </View>
      <View style={styles.space} />
      {props.actions}
    </View>
  );
}

const BUTTON = isTV ? 46 : 44;
const styles = StyleSheet.create({
  bar: { zIndex: overlayLayers.topBar, flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  button: {
    width: BUTTON,
    height: BUTTON,
    borderRadius: radii.pill,
    backgroundColor: colors.overlayControl,
  },
  // Below the colour, which is half transparent: the text must be read on snow, too.
  badge: { borderRadius: radii.pill, overflow: 'hidden', backgroundColor: colors.overlayBar },
  badgeText: {
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
    color: colors.overlayText,
    fontSize: 13,
    lineHeight: 18,
    fontWeight: '700',
  },
  space: { flex: 1 },
});
