import { clock } from '../../native/clock';

let region: HTMLElement | null = null;
let waiting: string[] = [];

function createRegion(): HTMLElement {
  const element = document.createElement('div');
  element.setAttribute('aria-live', 'polite');
  element.style.cssText = 'position:fixed;width:1px;height:1px;overflow:hidden;clip-path:inset(50%)';
  return document.body.appendChild(element);
}

/** Has a screen reader speak a text. Each one is a line of its own, so two in a row are both spoken. */
export function announce(text: string): void {
  // A region that comes with its text is not read; it has to be there before.
  region ??= createRegion();
  waiting.push(text);
  if (waiting.length > 1) return;
  clock.setTimer(() => {
    const lines = waiting.map((line) => {
      const element = document.createElement('div');
      element.textContent = line;
      return element;
    });
    waiting = [];
    region?.replaceChildren(...lines);
  }, 50);
}
