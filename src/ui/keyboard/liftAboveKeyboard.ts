const SPACE = 16;

/** Lifts the layer that holds a field, so that the keyboard at the foot of the screen leaves the field free. */
export function liftAboveKeyboard(field: HTMLElement, keyboardHeight: number): () => void {
  const layer = [...document.body.children].find((child) => child.contains(field));
  if (!(layer instanceof HTMLElement)) return () => {};
  const covered = field.getBoundingClientRect().bottom + SPACE - (window.innerHeight - keyboardHeight);
  if (covered > 0) layer.style.translate = `0 ${-covered}px`;
  return () => layer.style.removeProperty('translate');
}
