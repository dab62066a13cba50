import { useEffect, useState } from 'react';
import { clock } from '../../native/clock';

/** What comes and goes sooner is a flicker to the eye. */
const WORTH_A_WORD_MS = 500;

/** True once something has gone on for half a second. */
export function useHasLasted(isGoingOn: boolean): boolean {
  const [hasLasted, setHasLasted] = useState(false);
  useEffect(() => {
    if (!isGoingOn) return;
    const stop = clock.setTimer(() => setHasLasted(true), WORTH_A_WORD_MS);
    return () => {
      stop();
      setHasLasted(false);
    };
  }, [isGoingOn]);
  return isGoingOn && hasLasted;
}
