import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../../native/nativeModules';

installNativeModules({ deviceFacts: androidTv() });
const { AppImage } = await import('./AppImage');

const svg = (color: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="9" height="9" fill="${color}"/></svg>`)}`;
const fallback = svg('navy');
/** It ends after its sizes. */
const broken = 'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAAB';
const good = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=';

test('a picture that fails gives way to the fall-back until another one is asked for', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  let errors = 0;
  const show = (uri: string, fallbackSource?: string) =>
    flushSync(() =>
      root.render(
        <AppImage fallbackSource={fallbackSource} onError={() => errors++} placeholder={null} uri={uri} />,
      ),
    );
  const shown = () =>
    Array.from(page.querySelectorAll('img'))
      .filter(({ style }) => style.visibility !== 'hidden')
      .map(({ src }) => src);

  show(broken, fallback);
  await expect.poll(shown).toEqual([fallback]);
  show(good, fallback);
  await expect.poll(shown).toEqual([good]);
  show(broken, fallback);
  await expect.poll(() => errors, { message: 'it gets another chance' }).toBe(2);
  await expect.poll(shown).toEqual([fallback]);
  show('', fallback);
  await expect.poll(shown).toEqual([fallback]);
  for (const unfit of [
    svg('red'),
    svg('red').replace('data', '\n D\ta\rta'),
    // As wide and high as the formats allow; the second one seems to have a single dot.
    'data:image/png;base64,UklGRhQAAABXRUJQVlA4TAgAAAAv/r//D4iICA==',
    'data:image/gif,GIF89a\u0101%00\u0101%00',
  ]) {
    show(unfit, fallback);
    expect(shown(), 'it could hang the page').toEqual([fallback]);
  }
  show(broken.replace('png', 'webp'));
  await expect.poll(() => errors).toBe(3);
  expect(shown()).toEqual([]);
  root.unmount();
});

test('the fall-back stands in its place while a picture loads, unless another one is wanted', () => {
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  const shown = (placeholder?: null) => {
    const late = <AppImage fallbackSource={fallback} placeholder={placeholder} uri="http://tv/late.png" />;
    flushSync(() => root.render(late));
    return Array.from(page.querySelectorAll('img'), ({ src }) => src).includes(fallback);
  };
  expect([shown(), shown(undefined), shown(null)]).toEqual([true, true, false]);
  root.unmount();
});

test('a picture that goes out of sight is no longer waited for', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  flushSync(() => root.render(<AppImage uri="http://tv/late.png" />));
  const image = page.querySelector('img');
  expect(image?.src).toContain('late.png');
  flushSync(() => root.render(null));
  await Promise.resolve();
  expect(image?.src).toBe('');
  root.unmount();
});
