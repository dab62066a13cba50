import type { PictureTrack } from './ConvertedItem';

/** What this computer and its browser cannot do, as far as the pictures of a stream have shown. */
export interface PictureWish {
  /** The browser fails to decode them as they come. */
  encodes?: boolean;
  /** The computer is too weak for whole ones: they get half the size, and two fields become one picture. */
  makesSmall?: boolean;
  /** It is too weak for any: those of two fields stay as they are, if the browser takes them. */
  leavesFields?: boolean;
}

/**
 * What the converter does with pictures. Copies cost next to nothing, whole ones many times as much, and small ones half
 * of that.
 */
export type PictureWork = 'copied' | 'whole' | 'small';

export type KnownPicture = Pick<PictureTrack, 'codec' | 'isInterlaced' | 'pixelFormat' | 'width' | 'height'>;

export const SCREEN = { width: 1920, height: 1080 };

/** Larger than the screen, such as UHD: only to read it takes several times the work of others. */
export const isLarge = ({ width = 0, height = 0 }: Pick<KnownPicture, 'width' | 'height'>): boolean =>
  width > SCREEN.width || height > SCREEN.height;

export function workOn({ codec, isInterlaced, pixelFormat }: KnownPicture, wish: PictureWish): PictureWork {
  const isKnown = codec === 'h264' && (!pixelFormat || /^yuvj?420p$/.test(pixelFormat));
  const hasNoCombs = !isInterlaced || wish.leavesFields === true;
  if (isKnown && hasNoCombs && !wish.encodes) return 'copied';
  return wish.makesSmall || wish.leavesFields ? 'small' : 'whole';
}
