import { getPictureInPictureSubtitleCapability } from '../../media/pictureInPictureSubtitles';
import { finiteNonNegative } from '../finiteNonNegative';
import type { PictureInPictureStrategy } from '../resolveIOSPictureInPictureStrategy';

/** What the player in the app shows. */
export interface PictureInPictureIdentity {
  logicalStreamId: string | undefined;
  /** Another address of the same stream is another revision. */
  sourceUrlRevision: string | undefined;
  playerSessionGeneration?: number;
  logicalSessionRevision: number;
}

export type IdentityChange = 'logical-stream' | 'source-url-revision' | 'player-session-generation' | 'none';

export function classifyPreparedPictureInPictureIdentityChange(
  previous: PictureInPictureIdentity,
  next: PictureInPictureIdentity,
): IdentityChange {
  const differs = (field: keyof PictureInPictureIdentity) => previous[field] !== next[field];
  if (differs('logicalStreamId') || differs('logicalSessionRevision')) return 'logical-stream';
  if (differs('sourceUrlRevision')) return 'source-url-revision';
  return differs('playerSessionGeneration') ? 'player-session-generation' : 'none';
}

/** What the device prepares: a film from the place where people are, with all of it to seek in. */
export const resolvePreparedPictureInPictureTimeline = (stream: { isLive: boolean; positionMs: number }) => ({
  startPositionMs: stream.isLive ? 0 : Math.max(0, stream.positionMs),
  preferFullTimeline: !stream.isLive,
});

/** Where the app goes on after the small window; a live stream goes on where it is. */
export function resolvePictureInPictureRestorePosition(
  isLive: boolean,
  actualStartPositionMs: unknown,
  relativePositionMs: unknown,
  snapshotPositionMs: number,
): number | null {
  if (isLive) return null;
  const start = finiteNonNegative(actualStartPositionMs);
  const played = finiteNonNegative(relativePositionMs);
  return start === undefined || played === undefined ? Math.max(0, snapshotPositionMs) : start + played;
}

/** The system player cannot delay subtitles; a prepared stream has them where they belong. */
export function resolvePreparedSubtitleStrategy(
  strategy: PictureInPictureStrategy,
  subtitleDelayMs: number,
  selected: boolean,
  codec: string | undefined,
): PictureInPictureStrategy {
  if (strategy !== 'direct-avplayer' || !selected || subtitleDelayMs === 0) return strategy;
  const { status } = getPictureInPictureSubtitleCapability({
    backend: 'apple-vlplayer',
    platform: 'ios',
    output: 'prepared-hls',
    selected,
    codec,
  });
  return status === 'unsupported' ? strategy : 'prepared-hls';
}
