/**
 * The host runs in the bench's own process, with the threads of imports and databases. Gives the most megabytes that it
 * had more than at the start.
 */
export function watchHostMemory(): () => number {
  const before = process.memoryUsage.rss();
  let most = before;
  const watch = setInterval(() => {
    most = Math.max(most, process.memoryUsage.rss());
  }, 50);
  return () => {
    clearInterval(watch);
    return (most - before) / 1e6;
  };
}
