import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { isIOSAppOnMac, isTV } from '../../core/device/runtimePlatform';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { useIPTVParental } from '../../state';
import { useMobileLiveDrawerGesture } from '../control/useMobileLiveDrawerGesture';
import type { PlayerOverlayController } from '../control/usePlayerOverlayController';
import { usePlayerChannelDrawerController } from '../live/usePlayerChannelDrawerController';
import { usePlayerLiveEdgeController } from '../live/usePlayerLiveEdgeController';
import { usePlayerLiveZappingController } from '../live/usePlayerLiveZappingController';
import { useChannelSwitchCard } from './useChannelSwitchCard';
import type { PlaybackState } from './usePlaybackState';
import type { PlayedStream } from './usePlayedStream';

interface LiveTelevisionInput {
  state: PlaybackState;
  played: PlayedStream;
  overlay: Pick<PlayerOverlayController, 'showOverlay' | 'focusOverlayAction'>;
  isFullscreen: boolean;
  /** A panel, the seek bar, a failure or another device has the say. */
  isTaken: boolean;
  /** Another screen shows the picture, or gives it back. */
  isElsewhere: boolean;
  playStream(stream: PlaybackStream): boolean;
  showPlayerNotice(text: string): void;
}

/** Other channels than the playing one: with the keys, from the drawers, and back to what is on now. */
export function useLiveTelevision(input: LiveTelevisionInput) {
  const { state, played, overlay, isFullscreen, playStream, showPlayerNotice } = input;
  const { t } = useTranslation();
  const { isAdultUnlocked, lockedChannels } = useIPTVParental();
  const card = useChannelSwitchCard();
  const { showChannelSwitchBriefly } = card;
  const { isLivePlayback, rememberLiveChannel, channelIndexMap } = played;
  const isWatched = isFullscreen && isLivePlayback;

  const drawers = usePlayerChannelDrawerController({
    active: (isTV || isIOSAppOnMac) && isWatched,
    currentChannels: played.channels,
    currentChannel: played.currentChannel,
    currentCategoryTitle: played.getGroupTitle(),
    playingId: played.playingId,
    includeAdult: isAdultUnlocked,
    lockedChannels,
    onLiveChannelSelected: rememberLiveChannel,
    playStream,
    showChannelSwitchBriefly,
  });
  const { liveDrawerOpen, closeChannelDrawer } = drawers;
  useEffect(() => {
    if (!isWatched) closeChannelDrawer();
  }, [isWatched, closeChannelDrawer]);
  const returnToGuideAction = () => {
    if (overlay.showOverlay) overlay.focusOverlayAction('overlay:guide');
  };

  const isZappingBlocked =
    !isWatched ||
    !state.playbackSurfaceActive ||
    liveDrawerOpen ||
    input.isTaken ||
    state.pendingSeekTime !== undefined ||
    state.playbackErrorMessage !== null;
  const zapping = usePlayerLiveZappingController({
    ...played,
    isZappingBlocked,
    onLiveChannelSelected: rememberLiveChannel,
    playStream,
    showChannelSwitchBriefly,
  });
  const { logicalZapTarget } = zapping;
  const drawerGesture = useMobileLiveDrawerGesture({
    enabled: isIOSAppOnMac && !isZappingBlocked && !input.isElsewhere,
    openChannels: drawers.openChannelDrawer,
    openCategories: () => drawers.categoryWindowAvailable && drawers.openCategoryDrawer(),
  });
  const liveEdge = usePlayerLiveEdgeController({
    ...played,
    videoPlayerRef: state.videoPlayerRef,
    playStream,
    showChannelSwitchBriefly,
    showPlayerNotice,
    t,
  });

  return {
    ...card,
    ...drawers,
    ...zapping,
    ...liveEdge,
    drawerGesture,
    /** What the card says: where people are zapping to, at once. */
    switchChannel: logicalZapTarget ?? played.currentChannel,
    switchChannelNumber: logicalZapTarget
      ? (channelIndexMap.get(logicalZapTarget.id) ?? -1) + 1
      : played.currentChannelNumber,
    closeLiveDrawer(): void {
      closeChannelDrawer();
      returnToGuideAction();
    },
    selectDrawerChannel(channel: (typeof drawers.drawerChannels)[number]): void {
      drawers.handleDrawerChannelSelect(channel);
      returnToGuideAction();
    },
  };
}

export type LiveTelevision = ReturnType<typeof useLiveTelevision>;
