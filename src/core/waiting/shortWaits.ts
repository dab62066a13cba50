import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import { createPublishedValue } from '../publishedValue';

const shortWaits = createPublishedValue(0);

export function beginShortWait(): Off {
  shortWaits.set(shortWaits.get() + 1);
  return () => shortWaits.set(shortWaits.get() - 1);
}

/** Runs it once the screen is complete, or has something to say about why it is not. */
export function whenScreenIsComplete(run: () => void): Off {
  let stopLook = () => {};
  // One wait gives way to the next: only what is there when the frame is drawn counts.
  const lookSoon = () => {
    stopLook();
    stopLook = clock.nextFrame(() => {
      if (shortWaits.get() > 0) return;
      unsubscribe();
      run();
    });
  };
  const unsubscribe = shortWaits.subscribe(lookSoon);
  lookSoon();
  return () => {
    unsubscribe();
    stopLook();
  };
}
