import { deviceFacts } from '../native/deviceFacts';

const MOUSE_AT_REST = 'mouse-at-rest';
const HIDE_ARROW_MS = 3_000;

/** On a television nothing shows that this is a page: no scroll bars, and an arrow only while a mouse moves. */
export function takeTelevisionLook(): void {
  if (!deviceFacts.isTV) return;
  const style = document.createElement('style');
  style.textContent = `* { scrollbar-width: none } html { cursor: default } .${MOUSE_AT_REST} * { cursor: none !important }`;
  document.head.append(style);

  const { classList } = document.documentElement;
  const rest = () => classList.add(MOUSE_AT_REST);
  let timer: ReturnType<typeof setTimeout>;
  rest();
  window.addEventListener('keydown', rest, { capture: true });
  let place = '';
  window.addEventListener('mousemove', ({ screenX, screenY }) => {
    // The browser reports a mouse also when it opens the window or moves the page below it.
    const hasMoved = place !== '' && place !== `${screenX} ${screenY}`;
    place = `${screenX} ${screenY}`;
    if (!hasMoved) return;
    classList.remove(MOUSE_AT_REST);
    clearTimeout(timer);
    timer = setTimeout(rest, HIDE_ARROW_MS);
  });
}
