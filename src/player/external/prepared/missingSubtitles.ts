import type { PreparedPictureInPictureStream } from '../../../native/preparedPlayback';
import {
  getPictureInPictureSubtitleCapability,
  type PictureInPictureOutput,
} from '../../media/pictureInPictureSubtitles';
import type { PictureInPictureHandoffSnapshot } from './createPictureInPictureHandoffSnapshot';
import { hasSelectedSubtitles } from './preparationOptions';

type PreparedSubtitles = Omit<PreparedPictureInPictureStream, 'sessionId'>;

/** The chosen subtitles are not in the stream that the device has prepared. */
export function lacksSubtitles(
  snapshot: PictureInPictureHandoffSnapshot,
  prepared: PreparedSubtitles,
  output: PictureInPictureOutput = 'prepared-hls',
): boolean {
  const { status } = getPictureInPictureSubtitleCapability({
    backend: 'apple-vlplayer',
    platform: 'ios',
    selected: hasSelectedSubtitles(snapshot),
    output,
    codec: snapshot.selectedTextTrack?.codec,
    nativeCapability: prepared.subtitleCapability,
    nativeTrackApplied: prepared.selectedTextTrackApplied,
  });
  return status === 'unsupported';
}

/** The same for the first stream of a session; a second line of subtitles and those from elsewhere are never in it. */
export function lacksFirstSubtitles(
  snapshot: PictureInPictureHandoffSnapshot,
  prepared: PreparedSubtitles,
): boolean {
  const isDirect = prepared.outputKind === 'direct-avplayer';
  return (
    lacksSubtitles(snapshot, prepared, isDirect ? 'direct-avplayer' : 'prepared-hls') ||
    snapshot.selectedSecondaryTextTrackStableKey !== null ||
    snapshot.selectedSecondaryTextSourceIndex !== null ||
    snapshot.externalSubtitleUrls.length > 0
  );
}
