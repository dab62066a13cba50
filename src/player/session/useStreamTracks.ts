import { useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useIPTVPlayback } from '../../state';
import { showAlert } from '../../ui/ui';
import type { PlayerOverlayController } from '../control/usePlayerOverlayController';
import type { TrackPanelMode } from '../overlays/TrackPanel';
import { usePlayerTrackPanel } from '../panel/usePlayerTrackPanel';
import { getTrackPanelAction } from './overlayActionKeys';
import type { PlaybackState } from './usePlaybackState';
import type { PlayedStream } from './usePlayedStream';
import type { PlayerEngine } from './usePlayerEngine';

interface StreamTracksInput {
  state: Pick<PlaybackState, 'videoPlayerRef' | 'setPendingSeekTime' | 'setSeekTime'>;
  played: Pick<PlayedStream, 'streamId' | 'canSeek'>;
  engine: PlayerEngine;
  overlay: PlayerOverlayController;
}

/** The panel of choices, with what the stream and its player allow just now. */
export function useStreamTracks({ state, played, engine, overlay }: StreamTracksInput) {
  const { t } = useTranslation();
  const { getPlaybackSessionGeneration } = useIPTVPlayback();
  const { streamId, canSeek } = played;
  const { effectivePlayer, effectiveCapabilities: can } = engine;
  const timingKey = `${streamId}:${effectivePlayer}`;
  /** The stream and player of which the surface has said that it can move sound and subtitles. */
  const [movableKey, setMovableKey] = useState('');
  const allowed = {
    canChangePlaybackRate: canSeek && can.supportsPlaybackRate,
    canAdjustTimingOffsets: can.supportsTimingOffsets && movableKey === timingKey,
    canSelectChapters: canSeek && can.supportsChapterSelection,
  };
  const panel = usePlayerTrackPanel({
    ...allowed,
    streamId: streamId || undefined,
    playerEngineOptions: engine.playerEngineOptions,
    canSwitchPlayerEngine: engine.canSwitchPlayerEngine,
    onActivity: overlay.showOverlayWithActivity,
  });
  const { trackPanelMode, setTrackPanelMode } = panel;
  // Left open without the overlay, it would be back with it, and without the focus.
  if (trackPanelMode && !overlay.showOverlay) setTrackPanelMode(null);
  const isOpen = trackPanelMode !== null;
  const [wasOpen, setWasOpen] = useState(isOpen);
  if (isOpen !== wasOpen) {
    setWasOpen(isOpen);
    // Whoever closes it says where the focus goes. The stream may take it away, and its action with it.
    if (!isOpen && !overlay.overlayEntryFocusKey) overlay.setOverlayEntryFocusKey('overlay:pause');
  }
  const { focusOverlayAction } = overlay;
  const returnToAction = (mode: TrackPanelMode) => focusOverlayAction(getTrackPanelAction(mode));

  return {
    ...panel,
    ...allowed,
    reportTimingOffsetsSupport: useCallback(
      (isSupported: boolean) => setMovableKey(isSupported ? timingKey : ''),
      [timingKey],
    ),
    returnToAction,
    closePanel(): void {
      if (!trackPanelMode) return;
      setTrackPanelMode(null);
      returnToAction(trackPanelMode);
    },
    togglePanel(mode: TrackPanelMode): void {
      panel.toggleTrackPanel(mode);
      if (trackPanelMode === mode) returnToAction(mode);
      else overlay.setOverlayEntryFocusKey(null);
    },
    async selectChapter(index: number): Promise<void> {
      const generation = getPlaybackSessionGeneration();
      state.setPendingSeekTime(undefined);
      state.setSeekTime(undefined);
      const isSelected = await state.videoPlayerRef.current?.selectChapter(index);
      if (generation !== getPlaybackSessionGeneration()) return;
      if (!isSelected) return showAlert(t('playerChapters'), t('playerChapterUnavailable'));
      setTrackPanelMode(null);
      returnToAction('chapters');
    },
  };
}

export type StreamTracks = ReturnType<typeof useStreamTracks>;
