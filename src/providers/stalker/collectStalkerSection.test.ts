import { expect, test } from 'vitest';
import { collectStalkerSection } from './collectStalkerSection';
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
    'Stalker page totals changed',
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
  if (typeof expected === 'string') return expect(collecting).rejects.toThrow(expected);
  expect(await collecting).toEqual({ count: expected.length, complete: true, wildcardOnly: false });
  expect(found).toEqual(expected.map(String));
});
