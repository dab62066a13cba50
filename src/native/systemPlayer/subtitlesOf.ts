import type { RelayedMedia, RelayedTrack } from '../mediaRelay';
import { hasConverter } from './hasConverter';

/** The subtitles of a file or a transport stream that can be shown: it takes the converter, which reads no teletext. */
export const subtitlesOf = ({ subtitleTracks }: RelayedMedia): RelayedTrack[] =>
  hasConverter() ? subtitleTracks.filter(({ codec }) => codec !== 'dvb_teletext') : [];
