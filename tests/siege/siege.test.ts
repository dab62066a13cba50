import { expect, test } from 'vitest';
import { besiege } from './besiege';

test.each([
  ['xtream', 4],
  ['m3u', 2],
  ['stalker', 2],
] as const)(
  'a household with a provider of the kind "%s" keeps what it has while its apps are killed',
  async (provider, kills) => {
    expect(await besiege({ seed: 7, provider, kills })).toEqual([]);
  },
  300_000,
);
