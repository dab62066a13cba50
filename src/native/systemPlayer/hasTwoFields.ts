import type { RelayedMedia } from '../mediaRelay';
import { hasConverter } from './hasConverter';

/** Whether its pictures consist of two fields, of which the converter makes whole ones. The browser shows them as one. */
export const hasTwoFields = ({ videoTracks: [picture] }: RelayedMedia): boolean =>
  hasConverter() && picture?.isInterlaced === true && picture.codec.startsWith('avc');
