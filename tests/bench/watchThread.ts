const usedMegabytes = () =>
  (performance as unknown as { memory: { usedJSHeapSize: number } }).memory.usedJSHeapSize / 1e6;

export interface ThreadFigures {
  /** The longest time for which the page could do nothing else. */
  longestHold: number;
  /** The most memory in use, less what was in use before. */
  memory: number;
}

/** Watches the page until the result is called. */
export function watchThread(): () => ThreadFigures {
  const before = usedMegabytes();
  const figures: ThreadFigures = { longestHold: 0, memory: 0 };
  let last = performance.now();
  const holdWatch = setInterval(() => {
    const now = performance.now();
    figures.longestHold = Math.max(figures.longestHold, now - last);
    last = now;
  });
  const memoryWatch = setInterval(() => {
    figures.memory = Math.max(figures.memory, usedMegabytes() - before);
  }, 50);
  return () => {
    clearInterval(holdWatch);
    clearInterval(memoryWatch);
    return figures;
  };
}
