import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../../src/core/device/runtimePlatform';
import { usePlayerOverlayController } from '../../../src/player/control/usePlayerOverlayController';
import type { PlaybackProgress } from '../../../src/player/media/PlaybackProgress';
import type { AirPlayRoute } from '../../../src/player/overlays/AirPlayRoutePickerButton';
import { type QuickActionKey, trackPanelModeByAction } from '../../../src/player/overlays/PlayerQuickActions';
import type { TrackPanelMode } from '../../../src/player/overlays/TrackPanel';
import type { FullscreenLayersProps } from '../../../src/player/session/FullscreenLayers';
import { PlayerOverlay } from '../../../src/player/session/PlayerOverlay';
import { getPlayerScreenLayout } from '../../../src/player/session/playerScreenLayout';
import { useOverlayFocus } from '../../../src/player/session/useOverlayFocus';
import { usePlaybackState } from '../../../src/player/session/usePlaybackState';
import { useSeeking } from '../../../src/player/session/useSeeking';
import { useWindowFacts } from '../../../src/ui/ui';
import { CHAPTERS, trackOptions } from './trackOptions';

export interface PlayerSceneProps {
  actionKeys: readonly QuickActionKey[];
  playbackStatus?: 'playing' | 'reconnecting';
  canSeek: boolean;
  currentChannel?: FullscreenLayersProps['played']['currentChannel'];
  previousChannelId?: string;
  /** Devices with such a module can send it to another screen. */
  streamUrl?: string;
  airPlayRoute?: AirPlayRoute;
  progress?: PlaybackProgress;
  texts: Partial<FullscreenLayersProps['texts']>;
  panel?: TrackPanelMode;
}

const nothing = () => {};

/** The overlay as the player shows it, over a picture that stands still. */
export function PlayerScene(props: PlayerSceneProps) {
  const { canSeek, currentChannel = null, streamUrl, progress } = props;
  const { t } = useTranslation();
  const layout = getPlayerScreenLayout(isTV, useWindowFacts());
  const state = usePlaybackState();
  const overlay = usePlayerOverlayController();
  const { showOverlayWithActivity } = overlay;
  const channelIndexMap = new Map([['neighbour', 0]]);
  const isLivePlayback = !canSeek;
  const played = {
    canSeek,
    playbackDuration: progress?.duration ?? 0,
    catchup: null,
    currentChannel,
    streamUrl,
    isLivePlayback,
    channelIndexMap,
  };
  const seeking = useSeeking({ state, played, overlay, seekElsewhere: () => false });
  const [trackPanelMode, setTrackPanelMode] = useState<TrackPanelMode | null>(props.panel ?? null);
  const [focusedActionLabel, setLabel] = useState<string>();
  const overlayFocus = useOverlayFocus({
    overlay,
    seeking,
    isReady: true,
    trackPanelOpen: trackPanelMode !== null,
    staysUp: true,
    logicalSessionRevision: 1,
  });
  const { currentTimeRef } = state;
  useEffect(() => {
    if (progress) state.progress.set(progress);
    currentTimeRef.current = progress?.currentTime ?? 0;
    showOverlayWithActivity();
  }, [progress, currentTimeRef, state.progress, showOverlayWithActivity]);

  const closePanel = () => setTrackPanelMode(null);
  const togglePause = () => state.setIsPaused((isPaused) => !isPaused);
  const actionKeys = props.actionKeys as QuickActionKey[];
  const stands = {
    state,
    played,
    overlay,
    seeking,
    overlayFocus,
    togglePause,
    isPaused: state.isPaused,
    isReady: true,
    isPlayerBackendPinned: false,
    playbackStatus: props.playbackStatus ?? 'playing',
    live: {
      previousLiveChannelIdRef: { current: props.previousChannelId ?? 'neighbour' },
      requestZap: nothing,
    },
    texts: {
      noGuideText: t('focusPreviewNoEpg'),
      currentProgram: null,
      nextProgram: null,
      progressPercent: 38,
      ...props.texts,
    },
    tracks: {
      playbackRate: 1.25,
      audioQuickLabel: 'English · en',
      subtitleQuickLabel: t('playerSubtitlesOff'),
      chapterCount: CHAPTERS.count,
      currentChapter: CHAPTERS.current,
      trackPanelMode,
      trackPanelOptions: trackPanelMode ? trackOptions(t)[trackPanelMode] : [],
      closePanel,
      selectOption: closePanel,
    },
    actions: {
      actionKeys,
      airPlayRoute: props.airPlayRoute,
      focusedActionIndex: actionKeys.indexOf(overlay.focusedOverlayActionKey as QuickActionKey),
      focusedActionLabel,
      changeFocusedActionLabel: (_key: string, label: string | null) => setLabel(label ?? undefined),
      pressAction(key: QuickActionKey) {
        if (key === 'overlay:pause') togglePause();
        setTrackPanelMode(trackPanelModeByAction[key] ?? null);
      },
    },
  };
  return (
    overlay.showOverlay && (
      <PlayerOverlay
        {...(stands as unknown as FullscreenLayersProps)}
        handleBack={nothing}
        layout={layout}
        pressPicture={nothing}
      />
    )
  );
}
