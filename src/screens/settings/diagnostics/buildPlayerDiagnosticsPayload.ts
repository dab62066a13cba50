import {
  buildPlaybackCapabilityReport,
  type PlaybackCapabilityReport,
} from './buildPlaybackCapabilityReport';
import type { PlaybackObservation } from './playbackObservations';
import type { PlayerDiagnosticsClientContext } from './playerDiagnosticsClientContext';
import { REDACTED, redactPrivateTexts } from './redactPrivateTexts';

export interface PlayerDiagnosticsPayload {
  version: 1;
  generatedAt: number;
  client: PlayerDiagnosticsClientContext;
  /** Of what was seen last. */
  summary: {
    selectedPlayer?: PlaybackObservation['effectivePlayer'];
    activeBackend?: PlaybackObservation['backend'];
    lastErrorKind?: string;
    streamProfile?: unknown;
  };
  report: PlaybackCapabilityReport;
  observations: PlaybackObservation[];
}

/** Whatever was observed, nobody learns from it who watched what and where. */
function makePrivate(observation: PlaybackObservation): PlaybackObservation {
  const { sourceHash, streamIdHash, messageHash, errorKind, reason, ...facts } =
    redactPrivateTexts(observation);
  const kind = errorKind?.trim() || undefined;
  return {
    ...facts,
    sourceHash: sourceHash.trim() || REDACTED,
    streamIdHash: streamIdHash?.trim() || undefined,
    messageHash: messageHash?.trim() || undefined,
    errorKind: kind,
    reason: (reason === REDACTED && kind) || reason?.trim() || undefined,
  };
}

export function buildPlayerDiagnosticsPayload(
  stored: readonly PlaybackObservation[],
  generatedAt: number,
  client: PlayerDiagnosticsClientContext,
): PlayerDiagnosticsPayload {
  const observations = stored.map(makePrivate);
  const [latest] = observations.toSorted((a, b) => b.lastSeenAt - a.lastSeenAt);
  return {
    version: 1,
    generatedAt,
    client,
    summary: latest
      ? {
          selectedPlayer: latest.effectivePlayer,
          activeBackend: latest.backend,
          lastErrorKind: latest.errorKind,
          streamProfile: latest.streamProfile,
        }
      : {},
    report: buildPlaybackCapabilityReport(observations, generatedAt),
    observations,
  };
}
