/*
 * Chooses the way to AirPlay from facts about the device and the stream. Platform, TV and copy
 * protection can rule it out first, then the player kit is preferred, and preparation on the
 * device is the fallback.
 */
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import type { StreamProfile } from '../media/streamProfile';

/** The player kit sends it, the device prepares it first, or neither. */
export type AirPlayStrategy = 'vlplayer-direct' | 'prepared-hls' | 'unavailable';

export interface AirPlayFacts
  extends Pick<
    StreamProfile,
    'streamKind' | 'container' | 'videoCodec' | 'audioCodecs' | 'hdrFormat' | 'drm'
  > {
  platformOS: string;
  isTV: boolean;
  effectivePlayer: PlayerType;
  vlPlayerExternalUrl?: string;
  canPrepareHls: boolean;
}

/**
 * Missing and empty text count as not named, so an unknown format does not block anything.
 */
const isNamed = (text: string | undefined, ...exceptions: string[]) => !!text && !exceptions.includes(text);

// Other rules than those of picture-in-picture, and other texts: here they count exactly as written.
export function resolveIOSAirPlayStrategy(facts: AirPlayFacts): AirPlayStrategy {
  const { container, audioCodecs = [] } = facts;
  const isHdr = isNamed(facts.hdrFormat, 'sdr', 'unknown');
  if (facts.platformOS !== 'ios' || facts.isTV || isNamed(facts.drm, 'none', 'unknown')) return 'unavailable';

  const isHls = facts.streamKind === 'hls' || container === 'hls' || !!facts.vlPlayerExternalUrl;
  // An empty codec list must not pass, though "every" is true for it.
  const isPlainMp4 =
    container === 'mp4' &&
    facts.videoCodec === 'h264' &&
    !isHdr &&
    audioCodecs.length > 0 &&
    audioCodecs.every((codec) => codec === 'aac');
  if (facts.effectivePlayer === 'vlplayer' && (isHls || isPlainMp4)) return 'vlplayer-direct';
  // HDR closes this way but not the one above: an HDR stream over HLS still goes through the kit,
  // an HDR MP4 gets "unavailable".
  return facts.canPrepareHls && !isHdr ? 'prepared-hls' : 'unavailable';
}
