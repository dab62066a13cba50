import { createPublishedValue } from '../../core/publishedValue';

/** True while the player's picture moves, in whatever size. */
export const isPicturePlaying = createPublishedValue(false);
