import { expect, test } from 'vitest';
import { besiege } from './besiege';

test('an app that is killed again and again keeps what people have', async () => {
  expect(await besiege({ seed: 7, kills: 8 })).toEqual([]);
}, 120_000);
