import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { useIPTVPlayback } from '../../state';
import { ActivityIndicator, StyleSheet, useWindowFacts, View } from '../../ui/ui';
import type { PlayerOverlayController } from '../control/usePlayerOverlayController';
import { SWITCH_CARD_HEIGHT } from '../overlays/ChannelSwitchOverlay';
import { PlayerFailureOverlay } from '../overlays/PlayerFailureOverlay';
import { PlayerNoticeBanner } from '../overlays/PlayerNoticeBanner';
import { PlayerPlaybackTouchLayer } from '../overlays/PlayerPlaybackTouchLayer';
import type { PlayerTopBarProps } from '../overlays/PlayerTopBar';
import { playerLayers } from '../overlays/playerLayers';
import type { usePlayerPlaybackPresentation } from '../watch/usePlayerPlaybackPresentation';
import { LiveLayers } from './LiveLayers';
import { PlayerOverlay } from './PlayerOverlay';
import { getPlayerScreenLayout } from './playerScreenLayout';
import type { LiveTelevision } from './useLiveTelevision';
import type { OverlayActions } from './useOverlayActions';
import type { OverlayFocus } from './useOverlayFocus';
import type { PlaybackState } from './usePlaybackState';
import type { PlaybackSurface } from './usePlaybackSurface';
import type { PlayedStream } from './usePlayedStream';
import type { Seeking } from './useSeeking';
import type { StreamTracks } from './useStreamTracks';

export interface FullscreenLayersProps {
  state: PlaybackState;
  played: PlayedStream;
  surface: PlaybackSurface;
  overlay: PlayerOverlayController;
  seeking: Seeking;
  live: LiveTelevision;
  tracks: StreamTracks;
  actions: OverlayActions;
  overlayFocus: OverlayFocus;
  texts: ReturnType<typeof usePlayerPlaybackPresentation>;
  playerNotice: string | null;
  playbackStatus: PlayerTopBarProps['playbackStatus'];
  isPaused: boolean;
  isPlayerBackendPinned: boolean;
  isReady: boolean;
  isLeaving: boolean;
  airPlayPreparing: boolean;
  handleBack(): void;
  togglePause(): void;
}

/** Everything that lies over the full picture. */
export function FullscreenLayers(props: FullscreenLayersProps) {
  const { state, played, surface, overlay, seeking, live, texts } = props;
  const { showOverlayWithActivity, showOverlay, setShowOverlay } = overlay;
  const { hasFailed } = surface;
  const { t } = useTranslation();
  const { accent } = useTheme();
  const { isResolving } = useIPTVPlayback();
  const window = useWindowFacts();
  const layout = getPlayerScreenLayout(isTV, window);
  const isWaiting = (isResolving && !played.streamUrl) || surface.awaitsFirstFrame;

  const pressPicture = () => {
    const wasShown = showOverlay && !seeking.commitPendingSeek();
    if (isTV || !wasShown) showOverlayWithActivity();
    else setShowOverlay(false);
  };
  const takesFocus = isTV && props.isReady && !showOverlay && !hasFailed && !live.liveDrawerOpen;
  return (
    <>
      <PlayerPlaybackTouchLayer
        accessibilityLabel={texts.playbackTitle}
        accessibilityRole="button"
        focusable={takesFocus}
        gesture={live.drawerGesture}
        hasTVPreferredFocus={takesFocus}
        onPress={pressPicture}
        style={styles.tap}
      />
      {isWaiting && (
        <View
          pointerEvents="none"
          style={[styles.veil, { paddingBottom: isTV ? ABOVE_ACTIONS : window.height - 2 * layout.centerY }]}
        >
          <ActivityIndicator color={accent} size="large" />
        </View>
      )}
      {props.isLeaving && <View style={styles.exitVeil} />}
      {showOverlay && !hasFailed && (
        <PlayerOverlay {...props} isWaiting={isWaiting} layout={layout} pressPicture={pressPicture} />
      )}
      {/* Whoever is choosing another channel already goes on with that. */}
      {hasFailed && !live.liveDrawerOpen && (
        <PlayerFailureOverlay
          alternatives={surface.alternatives.map(({ id, name }) => ({ id, label: name || id }))}
          alternativesLabel={t('player.playbackAlternatives')}
          backLabel={t('back')}
          message={state.playbackErrorMessage ?? t('player.playbackUnavailable')}
          onBack={props.handleBack}
          onRetry={surface.handleRetryPlayback}
          onSelectAlternative={surface.selectAlternative}
          retryLabel={t('player.retryPlayback')}
          title={t('playbackFailed')}
        />
      )}
      <PlayerNoticeBanner
        loading={props.airPlayPreparing}
        message={props.playerNotice}
        top={layout.paddingTop + (played.isLivePlayback ? BELOW_SWITCH_CARD : 0)}
      />
      <LiveLayers layout={layout} live={live} />
    </>
  );
}

/** A new channel often brings a notice: that another player takes over. */
const BELOW_SWITCH_CARD = SWITCH_CARD_HEIGHT + spacing.sm;
/** They lie in the middle of a television's screen. */
const ABOVE_ACTIONS = 180;

const styles = StyleSheet.create({
  tap: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, zIndex: playerLayers.tap },
  veil: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    zIndex: playerLayers.firstFrameVeil,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.videoBlack,
  },
  exitVeil: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    zIndex: playerLayers.exitVeil,
    backgroundColor: colors.videoBlack,
  },
});
