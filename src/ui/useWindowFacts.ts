import { useSyncExternalStore } from 'react';
import type { Off } from '../native/off';

/** Sizes in CSS pixels. */
export interface WindowFacts {
  width: number;
  height: number;
  fontScale: number;
  scale: number;
  insets: { top: number; right: number; bottom: number; left: number };
}

const NO_INSETS = { top: 0, right: 0, bottom: 0, left: 0 };

function read(): WindowFacts {
  return {
    width: window.innerWidth,
    height: window.innerHeight,
    fontScale: 1,
    scale: window.devicePixelRatio,
    insets: NO_INSETS,
  };
}

let facts: WindowFacts | null = null;

/** The same record until the window changes. */
export function windowFacts(): WindowFacts {
  const now = read();
  if (!facts || now.width !== facts.width || now.height !== facts.height || now.scale !== facts.scale)
    facts = now;
  return facts;
}

function onResize(run: () => void): Off {
  window.addEventListener('resize', run);
  return () => window.removeEventListener('resize', run);
}

export const useWindowFacts = (): WindowFacts => useSyncExternalStore(onResize, windowFacts);

export function screenSize(): { width: number; height: number } | null {
  return typeof screen === 'undefined' ? null : { width: screen.width, height: screen.height };
}

/** The screen changes when the window moves to another one or is turned. */
export function onScreenSizeChange(run: () => void): Off {
  let { width, height } = screen;
  return onResize(() => {
    if (screen.width === width && screen.height === height) return;
    ({ width, height } = screen);
    run();
  });
}
