import type { MediaTrack, SystemPlayer, VideoTrack } from '../../native/systemPlayer';
import type { TrackSelection } from '../tracks/resolveTrackSelection';

type TrackLists = Pick<SystemPlayer, 'audioTracks' | 'subtitleTracks'>;

/** Chooses by place in the player's lists. A place that no sound track has leaves the sound as it is. */
export function applyTrackSelection(
  player: SystemPlayer,
  { audioTrackId, textTrackId }: TrackSelection,
  { audioTracks, subtitleTracks }: TrackLists = player,
): void {
  const audioTrack = audioTracks[audioTrackId ?? -1];
  if (audioTrack) player.audioTrack = audioTrack;
  if (textTrackId !== undefined) player.subtitleTrack = subtitleTracks[textTrackId ?? -1] ?? null;
}

export function withSystemVideoTrackSelection(
  tracks: MediaTrack[],
  selectedIndex: number | null | undefined,
) {
  return tracks.map((track, index) => ({ ...track, index, selected: index === selectedIndex }));
}

const isSupported = (track: VideoTrack) => track.supported !== false;

/** In the form that `normalizeVideoMetadata` reads. */
export function mapSystemVideoTrackMetadata(tracks: VideoTrack[]) {
  const playedTrack = tracks.find(isSupported);
  return {
    videoTracks: tracks.map((track) => ({
      ...track.size,
      frameRate: track.frameRate,
      bitrate: track.averageBitrate ?? track.peakBitrate ?? track.bitrate,
      selected: track === playedTrack,
    })),
  };
}

/** The message that moves a stream to the player kit, which knows it by its first word. */
export function describeUnsupportedSystemVideoTrack(tracks: VideoTrack[]): string | null {
  const [track] = tracks;
  if (!track || tracks.some(isSupported)) return null;
  const { width = 0, height = 0 } = track.size ?? {};
  const size = width > 0 && height > 0 ? `${width}x${height}` : 'unknown resolution';
  const mimeType = track.mimeType ? ` (${track.mimeType})` : '';
  return `NativeUnsupportedVideo: Android MediaCodec cannot decode ${size}${mimeType}`;
}
