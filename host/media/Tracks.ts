import type { RelayedMedia } from '../../src/native/mediaRelay';

export type Tracks = Pick<RelayedMedia, 'videoTracks' | 'audioTracks' | 'subtitleTracks'>;

export const NO_TRACKS: Tracks = { videoTracks: [], audioTracks: [], subtitleTracks: [] };
