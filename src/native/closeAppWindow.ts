import { appWindow } from './appWindow';

/** As on a TV. */
export const fillsScreen = (): boolean =>
  window.innerWidth >= screen.width && window.innerHeight >= screen.height;

/** Ends the app where its window fills the screen; an ordinary window stays. */
export function closeAppWindow(): void {
  if (fillsScreen()) void appWindow.close();
}
