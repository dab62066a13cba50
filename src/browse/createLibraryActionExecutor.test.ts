import { expect, test } from 'vitest';
import { createLibraryActionExecutor } from './createLibraryActionExecutor';

test('one action runs at a time, and a failed one leaves room for the next', async () => {
  const executor = createLibraryActionExecutor();
  const seen: string[] = [];
  const watcher = {
    onBusyChange: (isBusy: boolean) => seen.push(isBusy ? 'busy' : 'idle'),
    onError: (error: unknown) => seen.push(String(error)),
    onSuccess: () => seen.push('done'),
  };
  const failing = executor.execute(() => Promise.reject('no room on the disk'), watcher);
  expect(await executor.execute(() => seen.push('never'), watcher)).toBe('ignored');
  expect([await failing, executor.isBusy()]).toEqual(['failed', false]);
  expect(await executor.execute(() => {}, watcher)).toBe('completed');
  expect(seen).toEqual(['busy', 'null', 'no room on the disk', 'idle', 'busy', 'null', 'done', 'idle']);
});
