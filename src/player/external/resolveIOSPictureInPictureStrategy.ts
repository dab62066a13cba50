/*
 * Chooses the way to the small window on an iPhone or iPad. Texts are trimmed and put in lower
 * case before they are compared, then exclusions come first, the direct address second and
 * preparation last. Only the player kit's streams qualify; HDR plays no part.
 */
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import type { StreamProfile } from '../media/streamProfile';

/** The system player shows the address itself, the device prepares it first, or neither. */
export type PictureInPictureStrategy = 'direct-avplayer' | 'prepared-hls' | 'unavailable';

export interface PictureInPictureFacts
  extends Pick<StreamProfile, 'streamKind' | 'container' | 'videoCodec' | 'audioCodecs' | 'drm'> {
  platformOS: string;
  isTV: boolean;
  effectivePlayer: PlayerType;
  directAVPlayerUrl?: string;
  canPrepareHls: boolean;
}

/**
 * The empty text stands for a missing value, which "plain" turns into it.
 */
const UNPROTECTED = ['', 'none', 'clear', 'unknown'];
const WITHOUT_PICTURE = ['none', 'audio', 'audio-only'];
const CONTAINERS = ['mp4', 'm4v', 'mov', 'quicktime'];
const VIDEO_CODECS = ['h264', 'avc', 'avc1', 'hevc', 'h265', 'hvc1', 'hev1'];
const AUDIO_CODECS = ['aac', 'mp3', 'ac3', 'eac3', 'alac'];

/**
 * " HEVC " becomes "hevc", and undefined becomes an empty text, so the lists can be searched
 * without further checks.
 */
const plain = (text: string | undefined) => text?.trim().toLowerCase() ?? '';

export function resolveIOSPictureInPictureStrategy(facts: PictureInPictureFacts): PictureInPictureStrategy {
  const [container, videoCodec] = [plain(facts.container), plain(facts.videoCodec)];
  const audioCodecs = (facts.audioCodecs ?? []).map(plain);
  if (facts.platformOS !== 'ios' || facts.isTV || facts.effectivePlayer !== 'vlplayer') return 'unavailable';
  if (!UNPROTECTED.includes(plain(facts.drm)) || WITHOUT_PICTURE.includes(videoCodec)) return 'unavailable';

  const isHls = plain(facts.streamKind) === 'hls' || container === 'hls';
  // Each audio track has to be playable: aac with ac3 passes, aac with an unlisted codec does not,
  // and an empty list fails too.
  const isPlainFile =
    CONTAINERS.includes(container) &&
    VIDEO_CODECS.includes(videoCodec) &&
    audioCodecs.length > 0 &&
    audioCodecs.every((codec) => AUDIO_CODECS.includes(codec));
  // An address of nothing but spaces counts as none, and the choice falls through to preparation.
  if (facts.directAVPlayerUrl?.trim() && (isHls || isPlainFile)) return 'direct-avplayer';
  return facts.canPrepareHls ? 'prepared-hls' : 'unavailable';
}
