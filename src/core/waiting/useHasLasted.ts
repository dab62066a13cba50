import { useEffect, useState } from 'react';
import { clock } from '../../native/clock';

/** What comes and goes sooner is a flicker to the eye. */
const WORTH_A_WORD_MS = 500;

/** True once something has gone on for half a second, or for `ms`. */
export function useHasLasted(isGoingOn: boolean, ms = WORTH_A_WORD_MS): boolean {
  const [hasLasted, setHasLasted] = useState(false);
  useEffect(() => {
    if (!isGoingOn) return;
    const stop = clock.setTimer(() => setHasLasted(true), ms);
    return () => {
      stop();
      setHasLasted(false);
    };
  }, [isGoingOn, ms]);
  return isGoingOn && hasLasted;
}
