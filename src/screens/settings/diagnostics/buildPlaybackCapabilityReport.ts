import type { PlayerBackendId } from '../../../core/playerBackend/playerBackendTable';
import type { PlaybackObservation } from './playbackObservations';
import { isPrivateText, REDACTED } from './redactPrivateTexts';

type Outcome = PlaybackObservation['outcome'];

interface BackendStatistics {
  backend: PlayerBackendId;
  firstFrameCount: number;
  playbackErrorCount: number;
  fallbackCount: number;
  failedCount: number;
  reconnectCount: number;
  status: 'known-good' | 'mixed' | 'problematic' | 'unknown';
  /** Of its failures. */
  reasons: string[];
}

type Recommendation =
  'prefer-vlplayer' | 'prefer-native-fallback' | 'investigate-vlplayer' | 'insufficient-data';

interface CapabilityEntry
  extends Pick<
    PlaybackObservation,
    'sourceHash' | 'streamIdHash' | 'runtimePlatform' | 'isTV' | 'streamProfile'
  > {
  backends: BackendStatistics[];
  recommendation: Recommendation;
}

export interface PlaybackCapabilityReport {
  version: 1;
  generatedAt: number;
  observationCount: number;
  entries: CapabilityEntry[];
}

const COUNTERS = {
  'first-frame': 'firstFrameCount',
  'playback-error': 'playbackErrorCount',
  fallback: 'fallbackCount',
  failed: 'failedCount',
  reconnect: 'reconnectCount',
} as const satisfies Record<Outcome, keyof BackendStatistics>;
const HARMLESS: readonly Outcome[] = ['first-frame', 'reconnect'];
const KITS: readonly PlayerBackendId[] = ['apple-vlplayer', 'android-vlplayerkit'];

const formOf = ({ isTV }: { isTV: boolean }) => (isTV ? 'tv' : 'mobile');
const placeOf = (entry: CapabilityEntry) => `${entry.runtimePlatform}|${formOf(entry)}|${entry.sourceHash}`;

/** Which player suits which source, as far as the observations tell. */
export function buildPlaybackCapabilityReport(
  observations: readonly PlaybackObservation[],
  generatedAt = Date.now(),
): PlaybackCapabilityReport {
  const sources = groupBy(observations, (seen) =>
    [seen.sourceHash, seen.runtimePlatform, formOf(seen)].join('|'),
  );
  return {
    version: 1,
    generatedAt,
    observationCount: observations.length,
    entries: sources.map(describeSource).sort((a, b) => placeOf(a).localeCompare(placeOf(b))),
  };
}

type Group<Item> = [Item, ...Item[]];

function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): Group<Item>[] {
  const groups = new Map<string, Group<Item>>();
  for (const item of items) {
    const group = groups.get(keyOf(item));
    if (group) group.push(item);
    else groups.set(keyOf(item), [item]);
  }
  return [...groups.values()];
}

function describeSource(group: Group<PlaybackObservation>): CapabilityEntry {
  let [latest] = group;
  let { streamIdHash } = latest;
  for (const seen of group) {
    if (seen.lastSeenAt < latest.lastSeenAt) continue;
    latest = seen;
    streamIdHash = seen.streamIdHash || streamIdHash;
  }
  const backends = groupBy(group, ({ backend }) => backend)
    .map(countOutcomes)
    .sort((a, b) => a.backend.localeCompare(b.backend));
  const { sourceHash, runtimePlatform, isTV, streamProfile } = latest;
  const recommendation = recommend(backends);
  return { sourceHash, streamIdHash, runtimePlatform, isTV, streamProfile, backends, recommendation };
}

function countOutcomes(group: Group<PlaybackObservation>): BackendStatistics {
  const counts = {
    firstFrameCount: 0,
    playbackErrorCount: 0,
    fallbackCount: 0,
    failedCount: 0,
    reconnectCount: 0,
  };
  const reasons = new Set<string>();
  for (const seen of group) {
    const { outcome, count } = seen;
    // Stored by another version of the app, it may be one that this one does not know.
    if (Object.hasOwn(COUNTERS, outcome))
      counts[COUNTERS[outcome]] += count > 0 && Number.isFinite(count) ? count : 1;
    if (!HARMLESS.includes(outcome)) reasons.add(reasonOf(seen));
  }
  reasons.delete('');
  const { firstFrameCount, playbackErrorCount, fallbackCount, failedCount } = counts;
  const hasProblems = playbackErrorCount + fallbackCount + failedCount > 0;
  const status = judge(firstFrameCount > 0, hasProblems);
  return { backend: group[0].backend, ...counts, status, reasons: [...reasons].sort() };
}

function judge(hasPlayed: boolean, hasProblems: boolean): BackendStatistics['status'] {
  if (hasPlayed) return hasProblems ? 'mixed' : 'known-good';
  return hasProblems ? 'problematic' : 'unknown';
}

function reasonOf({ errorKind, reason = '' }: PlaybackObservation): string {
  return errorKind?.trim() || (isPrivateText(reason) ? REDACTED : reason.trim());
}

function recommend(backends: readonly BackendStatistics[]): Recommendation {
  const kit = backends.find(({ backend }) => KITS.includes(backend));
  if (!kit || kit.status === 'unknown') return 'insufficient-data';
  if (kit.status === 'known-good') return 'prefer-vlplayer';
  const hasOther = backends.some((other) => other !== kit && other.firstFrameCount > 0);
  return kit.status === 'problematic' && hasOther ? 'prefer-native-fallback' : 'investigate-vlplayer';
}
