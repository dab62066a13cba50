import type { Off } from '../off';

/** Leaves the last picture on the screen while the element is given something else. */
export function keepPicture(element: HTMLVideoElement): Off {
  const still = document.createElement('canvas');
  still.width = element.videoWidth;
  still.height = element.videoHeight;
  still.style.cssText = `${element.style.cssText}; position: absolute; inset: 0`;
  still.getContext('2d')?.drawImage(element, 0, 0);
  element.after(still);
  return () => still.remove();
}
