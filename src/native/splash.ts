let layer: HTMLElement | null = null;

export interface SplashLook {
  /** Address of the picture in the middle. */
  picture: string;
  pictureSize: number;
  backgroundColor: string;
}

/** A layer over the whole page until the first screen is complete. */
export const splash = {
  hold({ picture, pictureSize, backgroundColor }: SplashLook): void {
    if (layer) return;
    layer = document.createElement('div');
    layer.dataset.testid = 'splash';
    Object.assign(layer.style, {
      position: 'fixed',
      inset: '0',
      zIndex: '2147483646',
      background: `${backgroundColor} center / ${pictureSize}px no-repeat url("${picture}")`,
    });
    document.body.append(layer);
  },
  hide(): void {
    layer?.remove();
    layer = null;
  },
};
