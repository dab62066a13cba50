import type { RelayedMedia } from '../mediaRelay';
import type { KnownPicture } from '../playerKit/pictureWork';
import { hasConverter } from './hasConverter';

/** What the converter can make something else of than the browser shows by itself; null where there is nothing. */
export function knownPicture({ videoTracks: [picture] }: RelayedMedia): KnownPicture | null {
  const isKnown = hasConverter() && picture?.codec.startsWith('avc');
  return isKnown ? { codec: 'h264', isInterlaced: picture!.isInterlaced } : null;
}

/** Whether its pictures consist of two fields, of which the converter makes whole ones. The browser shows them as one. */
export const hasTwoFields = (media: RelayedMedia): boolean => knownPicture(media)?.isInterlaced === true;
