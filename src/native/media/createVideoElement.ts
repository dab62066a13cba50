/** An element that fills its view and leaves controls to the app. */
export function createVideoElement(): HTMLVideoElement {
  const element = document.createElement('video');
  element.playsInline = true;
  element.disableRemotePlayback = true;
  element.style.cssText = 'display: block; width: 100%; height: 100%; object-fit: contain';
  return element;
}
