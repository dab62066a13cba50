export const isPlaying = (): boolean =>
  [...document.querySelectorAll('video')].some((video) => !video.paused);

/**
 * Many desktops take the media keys for themselves, and ask whatever plays for what they stand for. Left alone, the browser
 * would do it to the video, and the player would know nothing of it.
 */
export function answerMediaRequests(pressKey: (key: string) => void): void {
  const toggle = () => pressKey('MediaPlayPause');
  const answers: Partial<Record<MediaSessionAction, () => void>> = {
    play: () => isPlaying() || toggle(),
    pause: () => isPlaying() && toggle(),
    // The browser stops the video after this in any case.
    stop: () => isPlaying() && toggle(),
    previoustrack: () => pressKey('MediaTrackPrevious'),
    seekbackward: () => pressKey('MediaRewind'),
    seekforward() {},
    seekto() {},
  };
  for (const [request, answer] of Object.entries(answers))
    navigator.mediaSession?.setActionHandler(request as MediaSessionAction, answer);
}
