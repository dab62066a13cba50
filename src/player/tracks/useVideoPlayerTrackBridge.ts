import { useEffectEvent, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import { createPublishedValue } from '../../core/publishedValue';
import { mergeTrackReport, type NormalizedTrackGroups, type SurfaceTrackReport } from './mergeTrackReport';
import {
  EMPTY_PLAYBACK_TRACKS,
  type PlaybackTrackGroups,
  serializePlaybackTrackGroups,
} from './PlaybackTrackGroups';
import { resolveTrackSelection, type TrackChoice } from './resolveTrackSelection';

interface TrackBridgeInput extends TrackChoice {
  effectivePlayer: PlayerType;
  /** Another stream has other tracks. */
  streamId: string | undefined;
  onTracksChange?(groups: PlaybackTrackGroups): void;
}

const reportsOf = (scope: string) => ({
  scope,
  groups: createPublishedValue<NormalizedTrackGroups>(EMPTY_PLAYBACK_TRACKS),
});

/** Stands between a player's surface, which counts its tracks, and the session, which knows them by stable keys. */
export function useVideoPlayerTrackBridge({ effectivePlayer, streamId, ...input }: TrackBridgeInput) {
  const scope = `${effectivePlayer}:${streamId ?? ''}`;
  const [reports, setReports] = useState(() => reportsOf(scope));
  if (reports.scope !== scope) setReports(reportsOf(scope));
  const groups = useSyncExternalStore(reports.groups.subscribe, reports.groups.get);

  const forgetTracks = useEffectEvent(() => input.onTracksChange?.(EMPTY_PLAYBACK_TRACKS));
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for every stream and player
  useLayoutEffect(() => void forgetTracks(), [reports]);

  function mergeSurfaceTrackGroups(report: SurfaceTrackReport): void {
    const known = reports.groups.get();
    const merged = mergeTrackReport(effectivePlayer, known, report);
    if (serializePlaybackTrackGroups(merged) === serializePlaybackTrackGroups(known)) return;
    reports.groups.set(merged);
    input.onTracksChange?.(merged);
  }

  return { ...resolveTrackSelection(groups, input), mergeSurfaceTrackGroups };
}
