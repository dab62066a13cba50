import { useCallback, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNewest } from '../../tv/useNewest';
import type { TrackPanelMode, TrackPanelOption } from '../overlays/TrackPanel';
import { normalizeTimingOffsetMs } from '../surface/normalizeTimingOffsetMs';
import type { PlaybackChapters, TimingOffsets } from '../surface/VideoPlayerProps';
import {
  EMPTY_PLAYBACK_TRACKS,
  type PlaybackTrack,
  type PlaybackTrackGroups,
  serializePlaybackTrackGroups,
} from '../tracks/PlaybackTrackGroups';
import { type TrackKeys, TrackMemory } from './TrackMemory';
import {
  buildRateOptions,
  buildSelectedTrackQuickLabel,
  buildTimingOptions,
  buildTrackPanelOptions,
  getTimingStep,
  PLAYBACK_RATES,
} from './trackPanelOptions';

interface TrackPanelInput {
  streamId: string | undefined;
  playerEngineOptions: readonly TrackPanelOption[];
  canSwitchPlayerEngine: boolean;
  canChangePlaybackRate: boolean;
  canAdjustTimingOffsets: boolean;
  canSelectChapters: boolean;
  /** People use the panel. */
  onActivity(): void;
}

/** All of it starts anew with each stream. */
interface StreamState extends TrackKeys, TimingOffsets, PlaybackChapters {
  streamId: string | undefined;
  trackPanelMode: TrackPanelMode | null;
  availableTracks: PlaybackTrackGroups;
  playbackRate: number;
}

const MOST_CHAPTERS = 2 ** 31 - 1;
const NO_CHAPTERS: PlaybackChapters = { chapterCount: 0, currentChapter: -1 };
const NO_OFFSETS: TimingOffsets = { audioDelayMs: 0, subtitleDelayMs: 0 };

const startOf = (streamId: string | undefined, memory: TrackMemory): StreamState => ({
  ...memory.keysOf(streamId),
  ...NO_CHAPTERS,
  ...NO_OFFSETS,
  streamId,
  trackPanelMode: null,
  availableTracks: EMPTY_PLAYBACK_TRACKS,
  playbackRate: 1,
});

const isBetween = (value: number, least: number, most: number) =>
  Number.isInteger(value) && value >= least && value <= most;

/** What people can choose for the stream that plays, what they chose, and which of the panels is open. */
export function usePlayerTrackPanel(input: TrackPanelInput) {
  const { streamId, canChangePlaybackRate, canAdjustTimingOffsets, canSelectChapters } = input;
  const { t } = useTranslation();
  const [memory] = useState(() => new TrackMemory());
  const [stored, setStored] = useState(() => startOf(streamId, memory));
  const state = stored.streamId === streamId ? stored : startOf(streamId, memory);
  if (state !== stored) setStored(state);
  const change = useCallback(
    (part: Partial<StreamState>) => setStored((latest) => ({ ...latest, ...part })),
    [],
  );

  const { availableTracks, trackPanelMode } = state;
  const { audioTracks, textTracks } = availableTracks;
  const playbackRate = canChangePlaybackRate ? state.playbackRate : 1;
  const { audioDelayMs, subtitleDelayMs } = canAdjustTimingOffsets ? state : NO_OFFSETS;
  const { chapterCount, currentChapter } = canSelectChapters ? state : NO_CHAPTERS;
  const selectedAudioTrack =
    audioTracks.find(({ stableKey }) => stableKey === state.selectedAudioStableKey) ??
    audioTracks.find(({ selected }) => selected) ??
    null;
  const selectedTextTrack =
    state.selectedTextStableKey === null
      ? null
      : (textTracks.find(({ stableKey }) => stableKey === state.selectedTextStableKey) ??
        textTracks.find(({ selected }) => selected) ??
        null);
  const offered: Record<TrackPanelMode, boolean> = {
    audio: audioTracks.length > 1,
    text: textTracks.length > 0,
    player: input.canSwitchPlayerEngine,
    rate: canChangePlaybackRate,
    timing: canAdjustTimingOffsets,
    chapters: chapterCount > 0,
  };
  if (trackPanelMode && !offered[trackPanelMode]) change({ trackPanelMode: null });

  const listOptions = (): readonly TrackPanelOption[] => {
    if (trackPanelMode === 'audio') {
      const selectedStableKey = selectedAudioTrack?.stableKey ?? null;
      return buildTrackPanelOptions({ tracks: audioTracks, selectedStableKey });
    }
    if (trackPanelMode === 'text') {
      const selectedStableKey = selectedTextTrack?.stableKey ?? null;
      const offLabel = t('playerSubtitlesOff');
      return buildTrackPanelOptions({ tracks: textTracks, selectedStableKey, offLabel });
    }
    if (trackPanelMode === 'player') return input.playerEngineOptions;
    if (trackPanelMode === 'rate') return buildRateOptions(playbackRate);
    if (trackPanelMode === 'timing') {
      return buildTimingOptions(t, { audioDelayMs, subtitleDelayMs }, offered.text);
    }
    return [];
  };

  const newest = useNewest({ ...input, state });
  const operations = useMemo(() => {
    function closeAfter(part: Partial<StreamState>): void {
      change({ ...part, trackPanelMode: null });
      newest.current.onActivity();
    }
    return {
      setTrackPanelMode: (mode: TrackPanelMode | null) => change({ trackPanelMode: mode }),
      toggleTrackPanel(mode: TrackPanelMode): void {
        newest.current.onActivity();
        change({ trackPanelMode: newest.current.state.trackPanelMode === mode ? null : mode });
      },
      /** No track is no subtitles; sound cannot be off. */
      handleTrackSelection(track: PlaybackTrack | null, kind: 'audio' | 'text'): void {
        const { streamId: id, state: latest } = newest.current;
        const { audioTracks, textTracks } = latest.availableTracks;
        const key = track?.stableKey ?? null;
        if (kind === 'text') {
          if (id !== undefined) memory.rememberText(id, key, textTracks);
          closeAfter({ selectedTextStableKey: key });
        } else if (key !== null) {
          if (id !== undefined) memory.rememberAudio(id, key, audioTracks);
          closeAfter({ selectedAudioStableKey: key });
        }
      },
      /** Also for a rate from the kit's own controls. */
      handlePlaybackRateSelection(rate: unknown): void {
        const chosen = PLAYBACK_RATES.find((known) => known === rate);
        if (chosen && newest.current.canChangePlaybackRate) closeAfter({ playbackRate: chosen });
      },
      /** The panel stays open for the next step. */
      handleTimingOffsetSelection(id: unknown): void {
        const { canAdjustTimingOffsets: isAllowed, state: latest, onActivity } = newest.current;
        const timing = getTimingStep(id);
        if (!timing || !isAllowed) return;
        const { kind, step } = timing;
        if (kind === 'subtitleDelayMs' && latest.availableTracks.textTracks.length === 0) return;
        change({ [kind]: step === null ? 0 : normalizeTimingOffsetMs(latest[kind] + step) });
        onActivity();
      },
      handleNativeTimingOffsetsChange(offsets: TimingOffsets): void {
        if (newest.current.canAdjustTimingOffsets) change(offsets);
      },
      handleChaptersChange(reported: PlaybackChapters): void {
        const count = isBetween(reported.chapterCount, 1, MOST_CHAPTERS) ? reported.chapterCount : 0;
        const isChapter = isBetween(reported.currentChapter, 0, count - 1);
        change({ chapterCount: count, currentChapter: isChapter ? reported.currentChapter : -1 });
      },
      handleTracksChange(groups: PlaybackTrackGroups): void {
        const { streamId: id } = newest.current;
        const keys = id === undefined ? {} : memory.adoptReport(id, groups);
        setStored((latest) => {
          const known = latest.availableTracks;
          const isNew = serializePlaybackTrackGroups(groups) !== serializePlaybackTrackGroups(known);
          return { ...latest, ...keys, availableTracks: isNew ? groups : known };
        });
      },
      /** For another player on the same stream: its first report brings the choices back. */
      resetTrackState(): void {
        change({
          availableTracks: EMPTY_PLAYBACK_TRACKS,
          selectedAudioStableKey: null,
          selectedTextStableKey: null,
        });
      },
    };
  }, [change, memory]);

  return {
    ...operations,
    trackPanelMode,
    trackPanelOptions: listOptions(),
    availableTracks,
    selectedAudioStableKey: state.selectedAudioStableKey,
    selectedTextStableKey: state.selectedTextStableKey,
    selectedAudioTrack,
    selectedTextTrack,
    audioQuickLabel: buildSelectedTrackQuickLabel(
      audioTracks,
      selectedAudioTrack?.stableKey ?? null,
      t('playerAudio'),
    ),
    subtitleQuickLabel: buildSelectedTrackQuickLabel(
      textTracks,
      selectedTextTrack?.stableKey ?? null,
      t('playerSubtitlesOff'),
    ),
    hasAudioTrackOptions: offered.audio,
    hasTextTrackOptions: offered.text,
    playbackRate,
    audioDelayMs,
    subtitleDelayMs,
    chapterCount,
    currentChapter,
  };
}
