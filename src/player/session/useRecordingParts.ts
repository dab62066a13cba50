import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { MissingPlace } from '../../native/media/MediaFeed';
import { useIPTVGuide, useIPTVLibraryAccess, useIPTVPlayback } from '../../state';
import type { PlaybackProgress } from '../media/PlaybackProgress';
import type { VideoMetadata } from '../media/VideoMetadata';
import { findRecordingPart, type PartSearch, type RecordingPart } from '../watch/findRecordingPart';
import type { PlaybackState } from './usePlaybackState';
import type { PlayedStream } from './usePlayedStream';

/** Whoever begins at the end begins anew. */
const LEAST_REST_MS = 2000;
const MINUTE_MS = 60_000;
/** From one minute that a server has lost to the next that it is asked for: a channel may have been away for longer. */
const LEAPS = [1, 2, 4, 8];
const GIVEN_UP = Number.POSITIVE_INFINITY;

/**
 * Leads to any place in a recording that its server sends from one end to the other: it is asked for the programme anew,
 * from there on. Players count from where their address begins, everybody else from the beginning of the programme.
 */
export function useRecordingParts(state: PlaybackState, played: PlayedStream) {
  const { catchup, currentStream } = played;
  const { seekTime, recordingPart: part, setRecordingPart } = state;
  const { getCatchupUrl } = useIPTVGuide();
  const { getChannelById } = useIPTVLibraryAccess();
  const { getPlaybackSessionGeneration } = useIPTVPlayback();
  const startMs = part?.startMs ?? 0;
  /** What the player reports meanwhile is of a place that people have left. */
  const isAsking = useRef(false);
  /** Of the programme's own address. */
  const beginning = useRef<string>(undefined);
  /** They send a programme from its beginning, whatever they are asked for. */
  const [deafProviders] = useState(() => new Set<string | undefined>());

  async function findPart(placeMs: number): Promise<RecordingPart | null> {
    const providerId = currentStream?.providerId;
    if (!catchup || deafProviders.has(providerId)) return null;
    // What goes on where it was left plays before the player has learnt of its channel.
    const channel = await getChannelById(catchup.channelId, providerId).catch(() => null);
    return channel && findRecordingPart(catchup, placeMs, (from, to) => getCatchupUrl(channel, from, to));
  }

  /** @param presentMs where playback goes on by itself */
  async function goTo(wantedMs: number, presentMs: number): Promise<void> {
    if (isAsking.current) return;
    const generation = getPlaybackSessionGeneration();
    const placeMs = Math.min(wantedMs, played.playbackDuration - LEAST_REST_MS);
    isAsking.current = true;
    const next = await findPart(placeMs);
    isAsking.current = false;
    if (generation !== getPlaybackSessionGeneration()) return;
    const comesSoonerAnyway = placeMs > presentMs && next && next.startMs <= presentMs;
    if (next && !comesSoonerAnyway) play(next, placeMs, { presentMs, leaps: 0 });
    else state.currentTimeRef.current = presentMs;
  }

  function play(next: RecordingPart, placeMs: number, search: PartSearch): void {
    state.currentTimeRef.current = placeMs;
    state.setSeekTime(placeMs);
    setRecordingPart((last) => ({ ...next, ...search, number: (last?.number ?? 0) + 1 }));
  }

  /**
   * Servers lose minutes, and refuse whatever begins with one: the next plays that is there, or what played before. False
   * where there is neither: then another try begins where people wanted to.
   */
  async function leaveOutMinute(): Promise<boolean> {
    const wantedMs = state.currentTimeRef.current;
    const { presentMs, leaps = 0 } = part ?? {};
    const lastSoughtMs = part?.soughtMs ?? wantedMs;
    // A place behind both has been played to: people are there now.
    const soughtMs = wantedMs > Math.max(lastSoughtMs, startMs) ? wantedMs : lastSoughtMs;
    const nextMs = startMs + (LEAPS[leaps] ?? Number.POSITIVE_INFINITY) * MINUTE_MS;
    const hasPassedAll = nextMs > played.playbackDuration - LEAST_REST_MS;
    const hasPassedPresent = presentMs !== undefined && startMs < presentMs && nextMs >= presentMs;
    const isOver = hasPassedAll || hasPassedPresent;
    const backMs = presentMs ?? (leaps > 0 && leaps < GIVEN_UP ? soughtMs : undefined);
    const placeMs = isOver ? backMs : Math.max(wantedMs, nextMs);
    if (placeMs === undefined) return false;
    const generation = getPlaybackSessionGeneration();
    isAsking.current = true;
    const next = await findPart(placeMs);
    isAsking.current = false;
    if (generation !== getPlaybackSessionGeneration()) return true;
    if (!next) return false;
    const goesOnAt = isOver ? placeMs : Math.max(wantedMs, next.startMs);
    play(next, goesOnAt, isOver ? { leaps: GIVEN_UP } : { presentMs, soughtMs, leaps: leaps + 1 });
    return true;
  }

  const isBefore = seekTime !== undefined && seekTime < startMs;
  const goBack = useEffectEvent((placeMs: number) => void goTo(placeMs, startMs));
  useEffect(() => {
    if (isBefore) goBack(seekTime);
  }, [isBefore, seekTime]);

  return {
    /** In place of the programme's own. */
    url: part?.url,
    /** Each needs a surface of its own. */
    number: part?.number,
    durationMs: part?.durationMs ?? catchup?.durationMs,
    /** For the player. */
    seekPosition: seekTime === undefined || isBefore ? undefined : seekTime - startMs,
    onPlaceMissing: ({ wanted, present }: MissingPlace) => void goTo(startMs + wanted, startMs + present),
    /** Where the player is in the programme; null for what does not count. */
    placeOf(report: PlaybackProgress): PlaybackProgress | null {
      if (isAsking.current) return null;
      if (!part || !catchup) return report;
      const { durationMs: duration } = catchup;
      // Servers lose minutes: the end of what they have is that of the programme.
      const isOver = report.duration > 0 && report.currentTime >= report.duration;
      return { currentTime: isOver ? duration : report.currentTime + startMs, duration };
    },
    leaveOutMinute,
    noteLoad(media: VideoMetadata): void {
      if (!part) beginning.current = media.beginning;
      else if (startMs > 0 && media.beginning && media.beginning === beginning.current) {
        deafProviders.add(currentStream?.providerId);
        state.currentTimeRef.current = 0;
        state.setSeekTime(undefined);
        setRecordingPart({ ...part, startMs: 0 });
      }
    },
  };
}

export type RecordingParts = ReturnType<typeof useRecordingParts>;
