/**
 * Milliseconds from each key press to the moment when the frame with the moved focus has been drawn. Call it before
 * the remote listens, which keeps its keys to itself. It stands alone: the browser is also handed it as text.
 */
export function preparePaintWatch(): void {
  let paints: number[] | null = null;
  window.addEventListener(
    'keydown',
    ({ timeStamp }) => {
      if (!paints) return;
      const before = document.activeElement;
      requestAnimationFrame(() => {
        if (document.activeElement === before) throw new Error('The key has not moved the focus');
        // A message sent from a frame's callback comes when that frame has been drawn.
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => {
          paints?.push(performance.now() - timeStamp);
          port1.close();
        };
        port2.postMessage(null);
      });
    },
    { capture: true },
  );
  Object.assign(window, {
    watchPaints() {
      const seen: number[] = [];
      paints = seen;
      return () => {
        paints = null;
        return seen.sort((a, b) => a - b);
      };
    },
  });
}
