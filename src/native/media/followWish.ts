/** Plays or pauses as people wish. A page that nobody sees is silent, unless it may play in the background. */
export function followWish(element: HTMLVideoElement, plays: boolean, playsInBackground = false): void {
  const isSeen = document.visibilityState === 'visible' || document.pictureInPictureElement === element;
  // It rejects when a pause comes before the first data.
  if (plays && (isSeen || playsInBackground)) void element.play().catch(() => {});
  else element.pause();
}

/** So long after its small window, on a busy computer, the browser may still pause the video. */
const CLOSING_MS = 2_000;

/** Calls whenever the wish has to be followed anew. */
export function whenWishMatters(element: HTMLVideoElement, follow: () => void, signal: AbortSignal): void {
  // A film that has ended would begin again. It stands still until somebody seeks.
  const followUnlessEnded = () => element.ended || follow();
  document.addEventListener('visibilitychange', followUnlessEnded, { signal });
  element.addEventListener('seeking', followUnlessEnded, { signal });
  // The browser pauses the video when people close its small window, a moment before that has gone or after it.
  const followOut = () => {
    followUnlessEnded();
    element.addEventListener('pause', followUnlessEnded, { signal, once: true });
    // Whoever else pauses it later means it, such as the page once its host is gone.
    setTimeout(() => element.removeEventListener('pause', followUnlessEnded), CLOSING_MS);
  };
  element.addEventListener('leavepictureinpicture', followOut, { signal });
}
