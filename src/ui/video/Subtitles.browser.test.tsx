import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { Subtitles } from './Subtitles';

test.each([
  ['a television', 960, 540, 0],
  ['an upright phone', 400, 800, 287],
  ['a phone on its side', 800, 400, 0],
])('%s shows texts in the lower part of the picture', (_, width, height, blackBar) => {
  const screen = document.body.appendChild(document.createElement('div'));
  screen.style.cssText = `position: fixed; top: 0; width: ${width}px; height: ${height}px`;
  const root = createRoot(screen);
  flushSync(() => root.render(<Subtitles texts={['Where is the harbour?']} />));
  const text = screen.querySelector('span')?.getBoundingClientRect();
  const picture = height - 2 * blackBar;
  expect(text?.top).toBeGreaterThan(blackBar + picture * 0.8);
  expect(text?.bottom).toBeLessThan(blackBar + picture * 0.95);
  root.unmount();
});
