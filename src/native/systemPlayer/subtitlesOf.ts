import { deviceFacts } from '../deviceFacts';
import type { RelayedMedia, RelayedTrack } from '../mediaRelay';

/** The subtitles of a file or a transport stream that can be shown: it takes the converter, which reads no teletext. */
export function subtitlesOf({ subtitleTracks }: RelayedMedia): RelayedTrack[] {
  const hasConverter = deviceFacts.viewConstants('VLPlayerKitView')?.mpvAvailable === true;
  return hasConverter ? subtitleTracks.filter(({ codec }) => codec !== 'dvb_teletext') : [];
}
