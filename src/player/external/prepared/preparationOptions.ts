/*
 * Flattens a snapshot into the options with which a device prepares a stream. Both builders start
 * from the same common part, which holds limits, timeline, address and audio choice. The AirPlay
 * one adds just its mode, while the small window also gets a strategy, a playback rate and details
 * of the subtitles. Track details and durations that are not known are passed as null.
 */
import type { PictureInPictureStrategy } from '../resolveIOSPictureInPictureStrategy';
import type { PictureInPictureHandoffSnapshot } from './createPictureInPictureHandoffSnapshot';
import type { HandoffSnapshot } from './HandoffSnapshot';
import {
  resolvePreparedPictureInPictureTimeline,
  resolvePreparedSubtitleStrategy,
} from './preparedPictureInPictureRules';

/** How much a device may spend on a whole film; beyond that it prepares while it plays. */
const LIMITS = {
  maxFullVODPreparationTimeMs: 30_000,
  maxFullVODOutputBytes: 1_500_000_000,
  minimumFreeStorageBytes: 1_000_000_000,
};

/**
 * Takes the base snapshot, so that both kinds of hand-off can use it. The timeline comes from
 * `isLive` and `positionMs`: a film at 40 starts there with its full timeline, a live stream at 0
 * without it.
 */
function commonOptions(snapshot: HandoffSnapshot, userAgent: string | null, requestToken: string) {
  const { selectedAudioTrack } = snapshot;
  return {
    ...LIMITS,
    ...resolvePreparedPictureInPictureTimeline(snapshot),
    targetUrl: snapshot.sourceUrl,
    userAgent,
    requestToken,
    isLive: snapshot.isLive,
    paused: snapshot.paused,
    originalDurationMs: snapshot.durationMs ?? null,
    selectedAudioStreamIndex: snapshot.selectedAudioSourceIndex,
    selectedAudioStableKey: snapshot.selectedAudioTrackStableKey,
    selectedAudioLanguage: selectedAudioTrack?.language ?? null,
    selectedAudioCodec: selectedAudioTrack?.codec ?? null,
    selectedAudioTitle: selectedAudioTrack?.title ?? selectedAudioTrack?.label ?? null,
    selectedTextStreamIndex: snapshot.selectedTextSourceIndex,
  };
}

export function makePreparationOptions(
  snapshot: HandoffSnapshot,
  userAgent: string | null,
  requestToken: string,
) {
  return { ...commonOptions(snapshot, userAgent, requestToken), mode: 'airplay' };
}

export function hasSelectedSubtitles(snapshot: HandoffSnapshot): boolean {
  const { selectedTextTrackStableKey, selectedTextTrack, selectedTextSourceIndex } = snapshot;
  // One sign of a choice is enough: a key, a track or an index. The index is compared with 0
  // because 0 is a valid index; null turns into -1 and does not count.
  return !!selectedTextTrackStableKey || !!selectedTextTrack || (selectedTextSourceIndex ?? -1) >= 0;
}

export function preparationOptions(
  snapshot: PictureInPictureHandoffSnapshot,
  strategy: PictureInPictureStrategy,
  userAgent: string | null,
  requestToken: string,
) {
  // A missing delay becomes 0, which leaves the given strategy as it is.
  const { subtitleDelayMs = 0, selectedTextTrack } = snapshot;
  const hasSubtitles = hasSelectedSubtitles(snapshot);
  // The strategy sent may differ from the one passed in: a direct one becomes 'prepared-hls' when
  // chosen subtitles are delayed and their codec can be prepared.
  return {
    ...commonOptions(snapshot, userAgent, requestToken),
    purpose: 'picture-in-picture',
    strategy: resolvePreparedSubtitleStrategy(
      strategy,
      subtitleDelayMs,
      hasSubtitles,
      selectedTextTrack?.codec,
    ),
    playbackRate: snapshot.playbackRate,
    subtitleDelayMs,
    selectedTextStableKey: snapshot.selectedTextTrackStableKey,
    selectedTextLanguage: selectedTextTrack?.language ?? null,
    selectedTextCodec: selectedTextTrack?.codec ?? null,
    selectedTextTitle: selectedTextTrack?.title ?? null,
  };
}
