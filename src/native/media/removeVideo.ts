/** Takes an element off the page, and with it its small window, which would stay with the last picture. */
export function removeVideo(element: HTMLVideoElement): void {
  if (document.pictureInPictureElement === element) void document.exitPictureInPicture().catch(() => {});
  element.remove();
}
