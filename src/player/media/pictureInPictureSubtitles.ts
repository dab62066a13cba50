/*
 * Decides whether the chosen subtitle track can appear in picture-in-picture and which renderer
 * would draw it. The checks run in order and the first obstacle gives the answer: no track chosen,
 * an output that the player does not have, an unsuitable codec, a refused track. What passes them
 * is supported once the device has taken the track, and pending until then.
 */
import type { PlayerBackendId } from '../../core/playerBackend/playerBackendTable';

export type PictureInPictureOutput = 'direct-avplayer' | 'prepared-hls' | 'android-pip';

export interface PictureInPictureSubtitleQuery {
  /** A subtitle track is chosen. */
  selected: boolean;
  platform: 'ios' | 'android';
  backend: PlayerBackendId;
  output: PictureInPictureOutput;
  codec?: string;
  /** What the device says of the stream that it prepared. */
  nativeCapability?: string;
  /** The device took the track, or refused it; absent before. */
  nativeTrackApplied?: boolean;
}

export interface PictureInPictureSubtitleCapability {
  status: 'off' | 'unsupported' | 'pending' | 'supported';
  /**
   * It is 'none' for no selection or an unsupported output; later refusals still name the renderer
   * that was meant.
   */
  renderer: 'none' | 'native' | 'webvtt';
  reason:
    | 'off'
    | 'unsupported-output'
    | 'unsupported-codec'
    | 'native-selection-failed'
    | 'native-selection-applied'
    | 'native-confirmation-required';
}

/**
 * Keyed by platform and backend with a space between. A pair that is not listed has no outputs and
 * ends as 'unsupported-output'.
 */
const OUTPUTS: Record<string, readonly PictureInPictureOutput[]> = {
  'ios apple-vlplayer': ['direct-avplayer', 'prepared-hls'],
  'ios apple-avplayer': ['direct-avplayer', 'prepared-hls'],
  'android android-vlplayerkit': ['android-pip'],
  'android android-exoplayer': ['android-pip'],
};

/** What a prepared HLS stream can carry. */
const TEXT_CODECS = ['', 'webvtt', 'subrip', 'srt', 'ass', 'ssa', 'text'];

/** Whether the chosen subtitles can be shown in the small picture. */
export function getPictureInPictureSubtitleCapability(
  query: PictureInPictureSubtitleQuery,
): PictureInPictureSubtitleCapability {
  const { platform, backend, output, codec = '', nativeCapability, nativeTrackApplied } = query;
  if (!query.selected) return { status: 'off', renderer: 'none', reason: 'off' };
  if (!OUTPUTS[`${platform} ${backend}`]?.includes(output))
    return { status: 'unsupported', renderer: 'none', reason: 'unsupported-output' };

  const isPrepared = output === 'prepared-hls';
  const renderer = isPrepared ? 'webvtt' : 'native';
  // Just the prepared stream is held to the codec list. Case and outer spaces do not matter, so "
  // SRT " passes.
  if (isPrepared && !TEXT_CODECS.includes(codec.trim().toLowerCase()))
    return { status: 'unsupported', renderer, reason: 'unsupported-codec' };
  // Compared with false on purpose: undefined means no answer yet and must stay pending. A missing
  // nativeCapability counts as 'webvtt', so only a different word refuses a prepared stream.
  if (nativeTrackApplied === false || (isPrepared && (nativeCapability ?? 'webvtt') !== 'webvtt'))
    return { status: 'unsupported', renderer, reason: 'native-selection-failed' };
  return nativeTrackApplied
    ? { status: 'supported', renderer, reason: 'native-selection-applied' }
    : { status: 'pending', renderer, reason: 'native-confirmation-required' };
}
