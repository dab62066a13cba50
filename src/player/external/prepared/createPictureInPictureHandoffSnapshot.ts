/*
 * Merges what the session knows with what the player kit reports into one flat snapshot for the
 * small window. Kit values arrive untyped, so numbers, texts and track entries pass through small
 * checks, and a value that fails gives way to the session's own, a default, null or undefined.
 * Subtitle colour, boldness, deinterlacing and muting are copied unchecked. The result is a plain
 * object that the option builder and the subtitle checks read later.
 */
import { finiteNonNegative } from '../finiteNonNegative';
import { type ChosenTracks, describeChosenTracks, type HandoffSnapshot } from './HandoffSnapshot';

type KitRecord = Readonly<Record<string, unknown>>;

/** How the player kit shows the stream, under the kit's own names. */
const LOOK = {
  subtitleScale: 'subtitleScale',
  subtitlePosition: 'subtitlePosition',
  subtitleBorderSize: 'subtitleBorderSize',
  audioDelayMs: 'audioDelayMs',
  aspectRatio: 'videoAspectRatio',
  zoom: 'videoZoom',
  panScan: 'panScan',
  volume: 'volume',
} as const;

export interface PictureInPictureHandoffSnapshot
  extends HandoffSnapshot,
    Partial<Record<keyof typeof LOOK, number>> {
  /**
   * Holds the same value as `streamId`, under the name that the identity comparison uses.
   */
  logicalStreamId: string;
  sourceUrlRevision: string;
  playerSessionGeneration?: number;
  playbackRate: number;
  selectedSecondaryTextTrackStableKey: string | null;
  selectedSecondaryTextSourceIndex: number | null;
  externalSubtitleUrls: readonly string[];
  /**
   * May be negative, unlike the position and the duration.
   */
  subtitleDelayMs?: number;
  subtitleTextColor: unknown;
  subtitleBold?: unknown;
  deinterlace?: unknown;
  muted?: unknown;
}

interface SnapshotInput extends ChosenTracks {
  logicalSessionRevision: number;
  streamId: string;
  sourceUrl: string;
  fallbackPositionMs: number;
  fallbackDurationMs: number;
  paused: boolean;
  isLive: boolean;
  subtitleDelayMs?: number;
  /** What the player kit says of itself, while it plays. */
  vlState: object | null;
}

/**
 * Keeps zero and negative numbers, but drops NaN, infinities and numbers written as text.
 */
const finite = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : undefined);
/**
 * Text of nothing but spaces counts as missing; text that passes is kept untrimmed.
 */
const isFilledText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';
const isRecord = (value: unknown): value is KitRecord => typeof value === 'object' && value !== null;

export function createPictureInPictureHandoffSnapshot(input: SnapshotInput): PictureInPictureHandoffSnapshot {
  const { streamId, sourceUrl, fallbackPositionMs, fallbackDurationMs, vlState, ...shown } = input;
  // Without a kit state each lookup below gives undefined, so the fallbacks apply.
  const kit = (vlState ?? {}) as KitRecord;
  const secondaryTrack = findSecondaryTextTrack(kit);
  // A list wins over the single address even when it is empty. A missing single address becomes
  // `[undefined]`, which the filter below empties.
  const urls = Array.isArray(kit.externalSubtitleUrls) ? kit.externalSubtitleUrls : [kit.externalSubtitleUrl];
  const look = Object.entries(LOOK).map(([field, kitName]) => [field, finite(kit[kitName])]);
  // Later entries win, so the explicit fields override the two spreads. A kit position of -1 gives
  // way to a fallback of 40, while a kit duration of 0 passes `??` and then becomes undefined
  // through `||`, without a look at the fallback.
  return {
    ...Object.fromEntries(look),
    ...describeChosenTracks(shown),
    logicalSessionRevision: shown.logicalSessionRevision,
    logicalStreamId: streamId,
    streamId,
    sourceUrlRevision: sourceUrl,
    sourceUrl,
    playerSessionGeneration: finiteNonNegative(kit.playerSessionGeneration),
    positionMs: finiteNonNegative(kit.positionMs) ?? Math.max(0, fallbackPositionMs),
    durationMs: (finiteNonNegative(kit.durationMs) ?? finiteNonNegative(fallbackDurationMs)) || undefined,
    paused: shown.paused || kit.playbackState === 'paused',
    playbackRate: finite(kit.playbackRate) ?? 1,
    isLive: shown.isLive,
    selectedSecondaryTextTrackStableKey:
      [secondaryTrack?.stableKey, secondaryTrack?.['stable-key']].find(isFilledText) ?? null,
    selectedSecondaryTextSourceIndex:
      [secondaryTrack?.sourceStreamIndex, secondaryTrack?.['ff-index'], secondaryTrack?.ffIndex]
        .map(finiteNonNegative)
        .find((index) => index !== undefined) ?? null,
    externalSubtitleUrls: urls.filter(isFilledText),
    subtitleDelayMs: finite(kit.subtitleDelayMs) ?? finite(shown.subtitleDelayMs),
    subtitleTextColor: kit.subtitleTextColor ?? null,
    subtitleBold: kit.subtitleBold,
    deinterlace: kit.deinterlace,
    muted: kit.muted,
  };
}

function findSecondaryTextTrack(kit: KitRecord): KitRecord | undefined {
  const { selectedSecondaryTextTrackId: id, textTracks } = kit;
  // Compares with undefined and null instead of testing truthiness, so that a track id of 0 still
  // counts.
  if (id === undefined || id === null || !Array.isArray(textTracks)) return;
  // Ids are compared as text because '3' and 3 may name the same track. Entries that are null or
  // not objects are dropped first, since reading `id` from null would throw.
  return textTracks.filter(isRecord).find((track) => String(track.id) === String(id));
}
