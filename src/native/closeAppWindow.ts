import { appWindow } from './appWindow';

/** Ends the app where its window fills the screen, as on a TV; an ordinary window stays. */
export function closeAppWindow(): void {
  const fillsScreen = window.innerWidth >= screen.width && window.innerHeight >= screen.height;
  if (fillsScreen) void appWindow.close();
}
