import { expect, test } from 'vitest';
import { chance } from '../../../tests/provider/random';
import { collectStalkerSection } from './collectStalkerSection';
import { StalkerProviderError } from './StalkerProviderError';
import { normalizeStalkerCategories } from './stalkerCategories';
import type { StalkerPage } from './stalkerPages';

const item = (id: number) => ({ id });
test.each<[string, Partial<StalkerPage>[], string | number[]]>([
  ['without totals end at the first empty one', [{ items: [item(1)] }, { items: [item(2)] }, {}], [1, 2]],
  ['may be none', [{ totalPages: 0 }], []],
  [
    'answer for another',
    [{ items: [item(1)] }, { page: 1, items: [item(2)] }],
    'Stalker pages moved unexpectedly',
  ],
  [
    'change their totals',
    [
      { items: [item(1)], totalPages: 3 },
      { items: [item(2)], totalPages: 2 },
    ],
    [1, 2],
  ],
  ['announce items that do not come', [{ totalItems: 3 }], 'Stalker returned an empty announced catalog'],
  ['have a gap', [{ items: [item(1)], totalPages: 3 }, {}], 'Stalker returned an empty intermediate page'],
  ['fall short', [{ items: [item(1)], totalItems: 2, totalPages: 1 }], 'Stalker item totals are incomplete'],
  ['contradict themselves', [{ items: [item(1)], totalItems: 0 }], 'invalid Stalker pagination metadata'],
  [
    'have no numbers end at one that comes again',
    [
      { page: undefined, items: [item(1)] },
      { page: undefined, items: [item(2)] },
      { page: undefined, items: [item(2)] },
    ],
    [1, 2],
  ],
  [
    'have no numbers end at the announced total',
    [
      { page: undefined, items: [item(1)], totalItems: 2 },
      { page: 1, items: [item(2)], totalItems: 2 },
    ],
    [1, 2],
  ],
  [
    'have no numbers and come again before the announced total',
    [
      { page: undefined, items: [item(1)], totalPages: 3 },
      { page: undefined, items: [item(1)], totalPages: 3 },
    ],
    'Stalker pages moved unexpectedly',
  ],
  [
    'are all full end at the empty one behind them, however many there are',
    [1, 2, 3].map((id) => ({ items: [item(id)], totalItems: 3 })),
    [1, 2, 3],
  ],
  ['hold an item without id', [{ items: [item(0)] }], 'Stalker item has no stable media ID'],
  ['never end', [1, 2, 3, 4].map((id) => ({ items: [item(id)] })), 'Stalker page limit exceeded'],
])('pages that %s', async (_, pages, expected) => {
  const found: string[] = [];
  const collecting = collectStalkerSection({
    categories: normalizeStalkerCategories([{ id: 1 }]),
    loadPage: async (_categoryId, page) => ({ page, items: [], ...pages[page - 1] }),
    onItems: async (items) => found.push(...items.map(({ remoteId }) => remoteId)),
    maxPages: 3,
  });
  const { failure, readings } = await collecting;
  if (typeof expected === 'string') return expect(failure?.message).toBe(expected);
  expect(readings.get('1')).toEqual({ count: expected.length, isWhole: true });
  expect(found).toEqual(expected.map(String));
});

test.each([1, 2, 3, 4, 5, 6])(
  'items that come and go while a category is read cost none of the others (seed %i)',
  async (seed) => {
    let films = Array.from({ length: 200 }, (_, index) => index + 1);
    const lasting = new Set(films);
    let changes = 0;
    const found = new Set<number>();
    const { failure } = await collectStalkerSection({
      categories: normalizeStalkerCategories([{ id: 1 }]),
      async loadPage(_, page) {
        const reply = { page, items: films.slice(page * 14 - 14, page * 14).map((id) => ({ id })) };
        const totals = {
          totalItems: films.length,
          totalPages: Math.ceil(films.length / 14),
          maxPageItems: 14,
        };
        changes += 1;
        if (chance(seed, changes, 1) < 0.1) films = [1000 + changes, ...films];
        else if (chance(seed, changes, 2) < 0.15) {
          const gone = films[Math.floor(chance(seed, changes, 3) * films.length)]!;
          films = films.filter((id) => id !== gone);
          lasting.delete(gone);
        }
        return { ...reply, ...totals };
      },
      async onItems(items) {
        for (const { remoteId } of items) found.add(Number(remoteId));
      },
    });
    expect(failure).toBeUndefined();
    expect([...lasting].filter((id) => !found.has(id))).toEqual([]);
  },
);

test('a category of which items have gone is read whole, and no page of it twice', async () => {
  const asked: number[] = [];
  const found: string[] = [];
  const { readings } = await collectStalkerSection({
    categories: normalizeStalkerCategories([{ id: 1 }]),
    async loadPage(_, page) {
      asked.push(page);
      return { items: [item(page * 2 - 1), item(page * 2)], totalItems: 8 };
    },
    onItems: async (items) => found.push(...items.map(({ remoteId }) => remoteId)),
    readCountOf: () => 7,
    findKnown: async (ids) => new Set(ids.filter((id) => Number(id) > 3)),
  });
  expect(asked).toEqual([1, 2, 3, 4]);
  expect(found).toEqual(['1', '2', '3', '4', '5', '6', '7', '8']);
  expect(readings.get('1')).toEqual({ count: 8, isWhole: true });
});

test.each<[string, string[], string[]]>([
  ['one that fails costs the others nothing', ['2'], ['1', '3', '4', '5', '6', '7']],
  ['nor do several at the front', ['1', '2', '3'], ['7', '4', '5', '6']],
  ['a portal that is gone is not asked for all', ['1', '2', '3', '4', '5', '6', '7'], []],
  ['what was read before it went stays', ['3', '4', '5', '6', '7'], ['1', '2']],
])('of the categories %s', async (_, failing, expected) => {
  const asked: string[] = [];
  const { failure, readings } = await collectStalkerSection({
    categories: normalizeStalkerCategories([1, 2, 3, 4, 5, 6, 7]),
    async loadPage(id) {
      asked.push(id);
      if (failing.includes(id)) throw new StalkerProviderError('http', 'Too many connections');
      return { items: [] };
    },
    onItems: async () => {},
  });
  expect([...readings.keys()]).toEqual(expected);
  expect(failure?.message).toBe('Too many connections');
  expect(asked.length).toBeLessThanOrEqual(expected.length + 3);
});

test('however many categories the portal refuses, the others come, and each is asked for once', async () => {
  const refused = ['1', '2', '5', '6', '7', '8', '9'];
  const asked: string[] = [];
  const { failure, readings } = await collectStalkerSection({
    categories: normalizeStalkerCategories([1, 2, 3, 4, 5, 6, 7, 8, 9, 10]),
    async loadPage(id) {
      asked.push(id);
      if (refused.includes(id)) throw new StalkerProviderError('refused', 'Not for you');
      return { items: [] };
    },
    onItems: async () => {},
  });
  expect(failure).toBeUndefined();
  expect(asked).toHaveLength(10);
  const whole = [...readings].filter(([, { isWhole }]) => isWhole).map(([id]) => id);
  expect([readings.size, whole.sort()]).toEqual([10, ['10', '3', '4']]);
});
