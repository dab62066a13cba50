/** Watches frames until told to stop; gives the longest one and the element that has focus. */
export function watchFrames(): () => { longest: number; focused?: string } {
  let last = performance.now();
  let longest = 0;
  let isWatching = true;
  const watch = (now: number) => {
    longest = Math.max(longest, now - last);
    last = now;
    if (isWatching) requestAnimationFrame(watch);
  };
  requestAnimationFrame((now) => {
    last = now;
    watch(now);
  });
  return () => {
    isWatching = false;
    return { longest, focused: (document.activeElement as HTMLElement).dataset.testid };
  };
}
