import { useRef } from 'react';

/** For presses that begin what takes a while: as long as it runs, further ones do nothing. */
export function useOneAtATime(run: () => Promise<void>): () => void {
  const isRunning = useRef(false);
  return () => {
    if (isRunning.current) return;
    isRunning.current = true;
    void run().finally(() => {
      isRunning.current = false;
    });
  };
}
