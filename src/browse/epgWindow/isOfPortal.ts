import type { LibraryChannel } from '../../library/libraryTypes';

/** Many portals tell the guide of one channel at a time, to those who look at it. */
export const isOfPortal = ({ playbackLocator }: LibraryChannel): boolean =>
  playbackLocator?.source === 'stalker-api';
