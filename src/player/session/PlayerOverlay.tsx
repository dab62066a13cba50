import { useState, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { detectStreamKind } from '../../core/playerBackend/detectStreamKind';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import { colors } from '../../core/theme/colors';
import { focus, radii, spacing } from '../../core/theme/designTokens';
import { playerLayout } from '../../core/theme/layoutTokens';
import { ScrollView, StyleSheet, tagOf, useWindowFacts, View } from '../../ui/ui';
import { WeatherBadge } from '../../weather/WeatherBadge';
import { PlayerActionButton } from '../overlays/PlayerActionButton';
import { PlayerControlBar } from '../overlays/PlayerControlBar';
import { PlayerInfoBars } from '../overlays/PlayerInfoBars';
import { PlayerPlaybackTouchLayer } from '../overlays/PlayerPlaybackTouchLayer';
import { PlayerQuickActions } from '../overlays/PlayerQuickActions';
import { PlayerTopBar } from '../overlays/PlayerTopBar';
import { overlayLayers, playerLayers } from '../overlays/playerLayers';
import { resolvePlayerControlBarLayout } from '../overlays/resolvePlayerControlBarLayout';
import { TrackPanel, type TrackPanelOption } from '../overlays/TrackPanel';
import { tvActions } from '../overlays/tvActions';
import { resolvePlayerPlaybackPercent } from '../watch/playbackTexts';
import type { FullscreenLayersProps } from './FullscreenLayers';
import { CENTER_PAUSE, type PlayerScreenLayout } from './playerScreenLayout';

interface PlayerOverlayProps extends FullscreenLayersProps {
  layout: PlayerScreenLayout;
  /** For the first picture. */
  isWaiting?: boolean;
  pressPicture(): void;
}

/** What people see for a while after they have touched the remote or the screen. */
export function PlayerOverlay(props: PlayerOverlayProps) {
  const { played, surface, overlay, seeking, live, tracks, actions, layout, texts, isPaused } = props;
  const { t } = useTranslation();
  const { width, insets } = useWindowFacts();
  /** For the widest time so far: the actions above would move with each other one. */
  const [timelineLabelReserve, setTimelineLabelReserve] = useState(0);
  const kind = played.catchup ? 'player.catchup' : played.canSeek ? 'vod' : 'live';
  const { trackPanelMode } = tracks;
  const hasPanel = trackPanelMode !== null;
  const isWeatherCovered = live.channelSwitchVisible || props.playerNotice !== null;
  const tvFocusEnabled = isTV && props.isReady && overlay.overlayFocusActive;
  const { controlBar } = playerLayout;
  const controlBarLayout = resolvePlayerControlBarLayout({
    viewportWidth: width,
    safeInsetLeft: insets.left,
    safeInsetRight: insets.right,
    outerGutter: controlBar.outerGutter,
    timelineLabelReserve: timelineLabelReserve || controlBar.timelineLabelFallbackWidth,
    horizontalTimelineGap: controlBar.horizontalTimelineGap,
    infoBarHeight: layout.infoBarHeight,
    minimumVerticalGap: controlBar.minimumVerticalGap,
    controlVisualOverflow: focus.ringWidth,
    actionCount: actions.actionKeys.length,
    actionWidth: tvActions.compactActionWidth,
    actionGap: tvActions.actionGap,
    contentPadding: controlBar.contentPadding,
  });

  const hasPreviousChannel =
    played.isLivePlayback && played.channelIndexMap.has(live.previousLiveChannelIdRef.current ?? '');
  const quickActions = (
    <PlayerQuickActions
      {...tracks}
      actionKeys={actions.actionKeys}
      airPlayRoute={actions.airPlayRoute}
      cast={{
        streamUrl: played.streamUrl,
        streamKind: played.streamUrl ? detectStreamKind(played.streamUrl) : 'unknown',
        title: texts.playbackTitle,
        isLive: played.currentChannel !== null || !played.canSeek,
        onCastStarted: () => props.state.setIsPaused(true),
      }}
      focusRefs={overlay.focusRefs}
      isOpenAbove={hasPreviousChannel}
      isPaused={isPaused}
      isPlayerBackendPinned={props.isPlayerBackendPinned}
      onFocusedActionLabelChange={actions.changeFocusedActionLabel}
      onOverlayActionFocus={props.overlayFocus.noteActionFocus}
      onPress={actions.pressAction}
      preferredOverlayKey={overlay.preferredOverlayKey}
      seekBarNode={isTV && played.canSeek ? seeking.seekBarNode : undefined}
      tvFocusEnabled={tvFocusEnabled && !hasPanel}
    />
  );
  function selectOption({ id, track }: TrackPanelOption): void {
    if (trackPanelMode === 'player') void surface.selectEngine(id as PlayerType);
    else if (trackPanelMode === 'chapters') void tracks.selectChapter(id as number);
    else if (trackPanelMode === 'timing') tracks.handleTimingOffsetSelection(id);
    else if (trackPanelMode) {
      if (trackPanelMode === 'rate') tracks.handlePlaybackRateSelection(id);
      else tracks.handleTrackSelection(track ?? null, trackPanelMode);
      tracks.returnToAction(trackPanelMode);
    }
  }
  const reserveFor = (label: number) =>
    setTimelineLabelReserve((widest) => Math.max(widest, Math.ceil(label + spacing.sm + focus.ringWidth)));
  const aboveInfoBar = layout.infoBarHeight + spacing.md;
  return (
    <View pointerEvents="box-none" style={styles.overlay}>
      <PlayerPlaybackTouchLayer
        accessibilityLabel={texts.playbackTitle}
        focusable={false}
        gesture={live.drawerGesture}
        onPress={props.pressPicture}
        style={styles.backdrop}
      />
      <PlayerTopBar
        actions={
          isTV && (
            <WeatherBadge
              style={[styles.weather, isWeatherCovered && styles.covered]}
              testIDPrefix="player-weather"
            />
          )
        }
        backButtonRef={overlay.focusRefs['overlay:back']}
        hasPreviousChannel={hasPreviousChannel}
        onBack={props.handleBack}
        onPreviousChannel={() => overlay.runOverlayPressAction(() => live.requestZap('previousChannel'))}
        paddingLeft={layout.paddingLeft}
        paddingRight={layout.paddingRight}
        paddingTop={layout.paddingTop}
        playbackStatus={props.playbackStatus}
        playingLabel={t(kind)}
        tvFocusEnabled={tvFocusEnabled && !hasPanel}
      />
      {isTV && (
        <PlayerControlBar
          allowUpExit={!hasPanel && hasPreviousChannel}
          allowDownExit={!hasPanel && played.canSeek && seeking.overlayControlFocused}
          destinations={overlay.overlayFocusDestinations}
          focusedActionIndex={actions.focusedActionIndex}
          focusedLabel={
            tvFocusEnabled && !seeking.seekBarFocused && !live.liveDrawerOpen
              ? actions.focusedActionLabel
              : undefined
          }
          hidden={hasPanel}
          layout={controlBarLayout}
        >
          {quickActions}
        </PlayerControlBar>
      )}
      {!isTV && !hasPanel && (
        <>
          <View pointerEvents="box-none" style={[styles.actionStrip, { bottom: aboveInfoBar }]}>
            <ScrollView
              contentContainerStyle={styles.actionRow}
              horizontal
              showsHorizontalScrollIndicator={false}
              style={styles.actionScroller}
            >
              {quickActions}
            </ScrollView>
          </View>
          {!props.isWaiting && (
            <PlayerActionButton
              accessibilityLabel={t(isPaused ? 'player.play' : 'player.pause')}
              iconName={isPaused ? 'play-arrow' : 'pause'}
              iconSize={42}
              onPress={props.togglePause}
              style={[styles.centerPause, { top: layout.centerY }]}
            />
          )}
        </>
      )}
      {trackPanelMode && (
        <TrackPanel
          bottom={isTV ? controlBarLayout.controlBarBottom : aboveInfoBar}
          chapterCount={tracks.chapterCount}
          currentChapter={tracks.currentChapter}
          hasSideActionRail={layout.hasSideActionRail}
          key={trackPanelMode}
          mobileMaxHeight={layout.trackPanelMaxHeight}
          mode={trackPanelMode}
          onClose={tracks.closePanel}
          onSelect={selectOption}
          options={tracks.trackPanelOptions}
          sideOffsets={{ left: layout.paddingLeft, right: layout.paddingRight }}
        />
      )}
      <InfoBars {...props} onTimelineLabelLayout={reserveFor} />
    </View>
  );
}

/** The one part that is drawn anew with the position. */
function InfoBars({
  state,
  played,
  overlay,
  overlayFocus,
  seeking,
  tracks,
  layout,
  texts,
  onTimelineLabelLayout,
}: PlayerOverlayProps & { onTimelineLabelLayout(width: number): void }) {
  const { progress, pendingSeekTime } = state;
  const playbackProgress = useSyncExternalStore(progress.subscribe, progress.get);
  const { insets } = useWindowFacts();
  const lastAction = overlay.focusRefs[overlay.focusedOverlayActionKey].current;
  return (
    <PlayerInfoBars
      {...texts}
      bottomInset={insets.bottom}
      canSeek={played.canSeek}
      currentChannel={played.currentChannel}
      height={layout.infoBarHeight}
      onSeekBarTouch={seeking.seekToProgressRatio}
      onTimelineLabelLayout={onTimelineLabelLayout}
      pendingSeekTime={pendingSeekTime}
      playbackPercent={resolvePlayerPlaybackPercent({ ...playbackProgress, pendingSeekTime })}
      playbackProgress={playbackProgress}
      playbackRate={tracks.playbackRate}
      seekBar={{
        onFocus: overlayFocus.noteSeekBarFocus,
        onBlur: seeking.handleTVSeekBarBlur,
        onCommit: seeking.handleTVSeekBarCommit,
        onNodeChange: seeking.handleTVSeekBarNodeChange,
        onStep: seeking.queueSeekDelta,
      }}
      seekBarNextFocusUp={seeking.overlayControlFocused ? tagOf(lastAction) : undefined}
    />
  );
}

const styles = StyleSheet.create({
  overlay: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    zIndex: playerLayers.overlay,
    justifyContent: 'space-between',
  },
  backdrop: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    zIndex: overlayLayers.backdrop,
  },
  // It must be read on snow, too.
  weather: {
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
    borderRadius: radii.pill,
    backgroundColor: colors.overlayBar,
  },
  // By the card that names a new channel, or by a notice: the badge would look out from under them.
  covered: { opacity: 0 },
  actionStrip: {
    position: 'absolute',
    right: spacing.md,
    left: spacing.md,
    zIndex: overlayLayers.controlBar,
    alignItems: 'center',
  },
  actionScroller: { maxWidth: '100%' },
  actionRow: { gap: spacing.sm },
  centerPause: {
    position: 'absolute',
    left: '50%',
    zIndex: overlayLayers.centerPause,
    width: CENTER_PAUSE,
    height: CENTER_PAUSE,
    marginTop: -CENTER_PAUSE / 2,
    marginLeft: -CENTER_PAUSE / 2,
    borderRadius: radii.pill,
    backgroundColor: colors.overlayControl,
  },
});
