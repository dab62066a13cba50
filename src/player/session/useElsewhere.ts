import { useTranslation } from 'react-i18next';
import { isTV, platformOS } from '../../core/device/runtimePlatform';
import { useSettings } from '../../core/settings/SettingsProvider';
import { useIPTVPlayback } from '../../state';
import { useExternalPlayback } from '../external/useExternalPlayback';
import type { ManagedPlayerSession } from './ManagedPlayerSession';
import type { PlaybackState } from './usePlaybackState';
import type { PlayedStream } from './usePlayedStream';
import type { PlayerEngine } from './usePlayerEngine';
import type { StreamTracks } from './useStreamTracks';

interface ElsewhereInput {
  managed: ManagedPlayerSession;
  state: PlaybackState;
  played: PlayedStream;
  engine: PlayerEngine;
  tracks: StreamTracks;
  isBuffering: boolean;
  hasFailed: boolean;
  showPlayerNotice(text: string): void;
}

/** The playback as people see it, be it in the app or on another screen. */
export function useElsewhere(input: ElsewhereInput) {
  const { managed, state, played, engine, tracks, isBuffering, hasFailed, showPlayerNotice } = input;
  const { mode, logicalSessionRevision } = managed.presentation;
  const { t } = useTranslation();
  const { providerUserAgent } = useSettings();
  const { getPlaybackSessionGeneration } = useIPTVPlayback();
  return useExternalPlayback({
    ...managed,
    ...state,
    presentationMode: mode,
    logicalSessionRevision,
    getPlaybackSessionGeneration,
    streamId: played.streamId,
    sourceUrl: played.streamUrl,
    isLive: !played.canSeek,
    playbackDuration: played.playbackDuration,
    effectivePlayer: engine.effectivePlayer,
    // Another screen tells its own position, and `progress` follows that.
    playbackProgress: state.progress.get(),
    tracks: {
      ...tracks,
      selectedAudioTrackStableKey: tracks.selectedAudioStableKey,
      selectedTextTrackStableKey: tracks.selectedTextStableKey,
    },
    subtitleDelayMs: tracks.subtitleDelayMs,
    isBuffering,
    hasFailed,
    platformOS,
    isTV,
    providerUserAgent,
    showPlayerNotice,
    t,
  });
}

export type Elsewhere = ReturnType<typeof useElsewhere>;
