import { expect, test } from 'vitest';
import { SyncTurns } from './SyncTurns';

test('what waits for its turn keeps people from asking for something else, whose result it would be', async () => {
  const turns = new SyncTurns<string>();
  let endLook = () => {};
  const look = turns.runAlone(
    () =>
      new Promise<void>((resolve) => {
        endLook = resolve;
      }),
  );
  expect(turns.isBusy.get()).toBe(false);
  const pass = turns.run(async () => 'up to date');
  expect(turns.isBusy.get()).toBe(true);
  const renewal = turns.run(async () => 'renewed');
  await Promise.resolve();
  endLook();
  await look;
  expect([await pass, await renewal, turns.isBusy.get()]).toEqual(['up to date', 'up to date', false]);
});
