export { default as brandMark } from './brandMark.svg';

/**
 * Kept beside the picture, so that both come from one import.
 */
export const BRAND_MARK_SIZE = 160;
