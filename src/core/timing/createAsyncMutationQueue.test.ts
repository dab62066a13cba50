import { expect, test } from 'vitest';
import { createAsyncMutationQueue } from './createAsyncMutationQueue';

test('tasks run one at a time in order, never inside the call, and a failure stops only its own caller', async () => {
  const enqueue = createAsyncMutationQueue();
  const steps: string[] = [];
  const task = (name: string) => async () => {
    steps.push(`${name} begins`);
    await new Promise((resolve) => setImmediate(resolve));
    steps.push(`${name} ends`);
    return name;
  };
  const outcomes = [
    enqueue(task('first')),
    enqueue(() => {
      steps.push('second throws');
      throw new Error('second');
    }),
    enqueue(async () => {
      await task('third')();
      throw new Error('third');
    }),
    enqueue(task('fourth')),
  ];
  expect(steps).toEqual([]);
  expect(await Promise.allSettled(outcomes)).toEqual([
    { status: 'fulfilled', value: 'first' },
    { status: 'rejected', reason: new Error('second') },
    { status: 'rejected', reason: new Error('third') },
    { status: 'fulfilled', value: 'fourth' },
  ]);
  expect(steps).toEqual([
    'first begins',
    'first ends',
    'second throws',
    'third begins',
    'third ends',
    'fourth begins',
    'fourth ends',
  ]);
});
