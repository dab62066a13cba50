import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { isAndroidTV, isAppleTV, isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { typography } from '../../core/theme/designTokens';
import { miniPlayerLayout } from '../../core/theme/layoutTokens';
import { miniPlayerFocusTarget } from '../../state/playback/miniPlayerFocusTarget';
import { TvFocusableSurface } from '../../tv/kit';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import {
  MaterialIcon,
  type MaterialIconName,
  Pressable,
  StyleSheet,
  Text,
  TVFocusGuideView,
  type TvElement,
  useRemoteEvents,
  View,
} from '../../ui/ui';
import { useManagedPlayerSession } from '../session/ManagedPlayerSession';

interface PlayerMiniControlsProps {
  title: string;
  paused: boolean;
  /** Another device or window shows the picture. */
  externalPlayback?: boolean;
  onTogglePause(): void;
  onRestore(): void;
  onClose(): void;
}

const { gap, padding, controlSize, iconSize } = miniPlayerLayout;
const FORM = isTV ? 'tv' : 'mobile';
const KEY_UP = 1;

/**
 * Over the small picture. On a television nothing of it is seen until the focus is there. Under a finger the picture
 * itself leads back to the player.
 */
export function PlayerMiniControls(props: PlayerMiniControlsProps) {
  const { title, paused, onTogglePause, onRestore } = props;
  const { t } = useTranslation();
  const { miniPlayerControlsFocused, setMiniPlayerControlsFocused } = useManagedPlayerSession();
  const { controlMinHeight } = useTvPlatformMetrics().layout;
  const size = isAndroidTV ? controlMinHeight : controlSize[FORM];
  const hasRestored = useRef(false);
  useRemoteEvents(({ eventType, eventKeyAction = isAppleTV ? KEY_UP : undefined, repeatCount }) => {
    if (eventType !== 'playPause' || eventKeyAction !== KEY_UP || repeatCount > 0) return;
    if (isAndroidTV) onTogglePause();
    if (!isAppleTV || hasRestored.current) return;
    hasRestored.current = true;
    onRestore();
  });
  useEffect(() => () => setMiniPlayerControlsFocused(false), [setMiniPlayerControlsFocused]);

  const isSeen = miniPlayerControlsFocused;
  // A finger finds only what it sees.
  const look = { isSeen: isSeen || !isTV, size };
  const height = size + 2 * padding;
  return (
    <View
      pointerEvents="box-none"
      style={styles.controls}
      testID={`mini-player-controls-${isSeen ? 'focused' : 'browse'}`}
    >
      <View pointerEvents="none" style={[styles.heading, !isSeen && styles.unseen]}>
        <Text numberOfLines={1} style={styles.title}>
          {title}
        </Text>
        {isAppleTV && <Text style={styles.note}>{t('player.miniPlayerRestoreShortcut')}</Text>}
        {props.externalPlayback && (
          <Text numberOfLines={1} style={styles.note}>
            {t('player.externalPlaybackActive')}
          </Text>
        )}
      </View>
      {!isTV && (
        <Pressable accessible={false} aria-hidden onPress={onRestore} style={StyleSheet.absoluteFill} />
      )}
      <View pointerEvents="none" style={[styles.backdrop, { height }, !isSeen && styles.unseen]} />
      <TVFocusGuideView
        autoFocus
        onFocusLeave={() => setMiniPlayerControlsFocused(false)}
        onFocusEnter={() => setMiniPlayerControlsFocused(true)}
        style={[styles.actions, isAppleTV && !isSeen ? styles.tall : { height }]}
        trapFocusDown
        trapFocusRight
      >
        <MiniAction
          {...look}
          ref={miniPlayerFocusTarget.set}
          iconName={paused ? 'play-arrow' : 'pause'}
          label={t(paused ? 'player.play' : 'player.pause')}
          onPress={onTogglePause}
        />
        <MiniAction {...look} iconName="fullscreen" label={t('player.restorePlayer')} onPress={onRestore} />
        <MiniAction {...look} iconName="close" label={t('player.closeMiniPlayer')} onPress={props.onClose} />
      </TVFocusGuideView>
    </View>
  );
}

interface MiniActionProps {
  ref?: (element: TvElement | null) => void;
  iconName: MaterialIconName;
  label: string;
  isSeen: boolean;
  size: number;
  onPress(): void;
}

function MiniAction({ ref, iconName, label, isSeen, size, onPress }: MiniActionProps) {
  return (
    <TvFocusableSurface
      ref={ref}
      accessibilityLabel={label}
      lowCost
      onPress={onPress}
      style={[styles.action, { width: size, height: size, minHeight: size }, !isSeen && styles.unseen]}
      variant="overlayAction"
    >
      <MaterialIcon color={colors.overlayText} name={iconName} size={iconSize[FORM]} />
    </TvFocusableSurface>
  );
}

const styles = StyleSheet.create({
  controls: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0 },
  heading: { padding, backgroundColor: colors.overlayBar },
  title: { color: colors.overlayText, fontSize: 16, lineHeight: 21, fontWeight: '700' },
  note: { ...typography.caption, color: colors.overlayTextSoft },
  backdrop: { position: 'absolute', right: 0, bottom: 0, left: 0, backgroundColor: colors.overlayBar },
  actions: {
    position: 'absolute',
    right: 0,
    bottom: 0,
    flexDirection: 'row',
    alignItems: 'flex-end',
    gap,
    padding,
  },
  tall: { top: 0 },
  action: { alignItems: 'center', justifyContent: 'center', padding: 0 },
  unseen: { opacity: 0 },
});
