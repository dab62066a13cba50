/*
 * Asks an Android player for its small window and tells whether it got one. The native player
 * answers by itself; for the others a preview result counts only if its state is not "failed" and
 * neither reason holds text.
 */
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import type { VideoPlayerHandle } from '../surface/VideoPlayerHandle';

type PictureInPictureHandle = Pick<
  VideoPlayerHandle,
  'enterPictureInPictureAsync' | 'startDirectPictureInPicturePreview'
>;

export async function requestAndroidPictureInPicture(
  player: PictureInPictureHandle | null,
  effectivePlayer: PlayerType,
): Promise<boolean> {
  // Without a mounted player there is nothing to ask, which counts as a refusal.
  if (!player) return false;
  if (effectivePlayer === 'native') return player.enterPictureInPictureAsync();
  const result = await player.startDirectPictureInPicturePreview();
  const failure = result.failureReason || result.pictureInPictureFailureReason;
  return result.pictureInPictureState !== 'failed' && !failure;
}
