import type { ChosenTracks } from '../external/HandoffSnapshot';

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
    trackPanelMode: null,
    setTrackPanelMode(_mode: null): void {},
    resetTrackState(): void {},
  };
}

export type StreamTracks = ReturnType<typeof useStreamTracks>;
