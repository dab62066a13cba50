import type { ChosenTracks } from '../external/HandoffSnapshot';
import type { TrackPanelMode, TrackPanelOption } from '../overlays/TrackPanel';

const NOTHING_CHOSEN: ChosenTracks = {
  selectedAudioTrackStableKey: null,
  selectedTextTrackStableKey: null,
  selectedAudioTrack: null,
  selectedTextTrack: null,
};

/** Until there is a panel to choose from. */
export function useStreamTracks() {
  return {
    chosen: NOTHING_CHOSEN,
    subtitleDelayMs: 0,
    playbackRate: 1,
    canChangePlaybackRate: false,
    canAdjustTimingOffsets: false,
    hasAudioTrackOptions: false,
    hasTextTrackOptions: false,
    audioQuickLabel: '',
    subtitleQuickLabel: '',
    chapterCount: 0,
    currentChapter: -1,
    trackPanelMode: null as TrackPanelMode | null,
    trackPanelOptions: [] as TrackPanelOption[],
    setTrackPanelMode(_mode: TrackPanelMode | null): void {},
    togglePanel(_mode: TrackPanelMode): void {},
    closePanel(): void {},
    selectOption(_option: TrackPanelOption): void {},
    resetTrackState(): void {},
  };
}

export type StreamTracks = ReturnType<typeof useStreamTracks>;
