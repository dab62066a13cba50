import { detectStreamProfile, mergeStreamProfiles, type StreamProfile } from '../media/streamProfile';
import type { VideoMetadata } from '../media/VideoMetadata';

/** What is known of the current stream: from its address, and more once the player has opened it. */
export function describePlayedStream(url: string, metadata: VideoMetadata | null): StreamProfile {
  const profile = detectStreamProfile(url);
  if (!metadata) return profile;
  const { audioCodec, audioCodecs = audioCodec ? [audioCodec] : undefined, container = 'unknown' } = metadata;
  const reported = { ...metadata, audioCodecs, container, streamKind: profile.streamKind, drm: 'unknown' };
  return mergeStreamProfiles({ ...reported, sourceHint: 'native-metadata' }, profile);
}
