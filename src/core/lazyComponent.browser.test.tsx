import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { lazyComponent, loadComponentsWhenIdle } from './lazyComponent';

const page = document.body.appendChild(document.createElement('div'));
const root = createRoot(page);
const text = () => page.textContent;

test('a lazy component is there with the first frame once its file was loaded ahead', async () => {
  const load = vi.fn(
    async () =>
      ({ name }: { name: string }) =>
        name,
  );
  const Later = lazyComponent(load);
  const Early = lazyComponent(
    async () =>
      ({ name }: { name: string }) =>
        name,
  );
  flushSync(() => root.render(<Early name="early" />));
  expect(text()).toBe('');
  await expect.poll(text).toBe('early');

  loadComponentsWhenIdle();
  await expect.poll(() => load.mock.calls.length).toBe(1);
  flushSync(() => root.render(<Later name="later" />));
  expect(text()).toBe('later');
  flushSync(() => root.render(<Later name="changed" />));
  expect([text(), load.mock.calls.length]).toEqual(['changed', 1]);
});
