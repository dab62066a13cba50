/** The brand's own pictures, drawn as vectors: sharp at every size. */
export { default as channelLogo } from './channel_logo.svg';
export { default as characterLogo } from './character_logo.svg';
export { default as icon } from './icon.svg';
export { default as playerPlaceholder } from './player_placeholder.svg';

/** The splash and the first screen show the character at the same place. */
export const SPLASH_PICTURE_SIZE = 200;
