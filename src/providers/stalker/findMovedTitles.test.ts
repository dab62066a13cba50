import { expect, test } from 'vitest';
import { findMovedTitles, type LostTitle, searchTextOf, type TitleSearch } from './findMovedTitles';
import { StalkerProviderError } from './StalkerProviderError';
import { normalizeStalkerCategories } from './stalkerCategories';

test.each([
  ['The Last Ferry (1987)', 'The Last Ferry (1987)'],
  ["L'été d'après", 'été d'],
  ['Tom & Jerry 100% "Live"', 'Jerry 100'],
  ['Schöne Grüße\u0007aus Kiel', 'Schöne Grüße'],
  ['Το τελευταίο πλοίο', 'Το τελευταίο πλοίο'],
  ['%', ''],
  ['', ''],
])('"%s" is looked for as "%s"', (name, text) => {
  expect(searchTextOf(name)).toBe(text);
});

interface ListedTitle {
  id: number;
  name: string;
  category_id?: unknown;
}

const categories = normalizeStalkerCategories([
  { id: 1, title: 'Drama' },
  { id: 2, title: 'Comedy' },
  { id: 3, title: 'For Adults' },
]);

/** A portal with ten titles a page, which counts how often it is asked. */
function portalWith(titles: readonly ListedTitle[], change: Partial<TitleSearch> = {}) {
  const portal = { questions: 0 };
  const search: TitleSearch = {
    categories,
    unread: categories,
    async search(text, categoryId, page) {
      portal.questions += 1;
      const found = titles.filter(({ name, category_id }) =>
        categoryId === '*'
          ? name.includes(text) && category_id !== 3
          : name.includes(text) && String(category_id) === categoryId,
      );
      return { items: found.slice(page * 10 - 10, page * 10), totalItems: found.length };
    },
    namesIn: async () => [{ id: '77', name: 'Night' }],
    isThere: async () => true,
    ...change,
  };
  const lookFor = async (...lost: [id: number, name: string][]) => {
    const wanted: LostTitle[] = lost.map(([id, name]) => ({ section: 'vod', id: String(id), name }));
    const { moved, left } = await findMovedTitles(wanted, search);
    return [moved.map(({ item, category }) => `${item.remoteId} in ${category.name}`), left.length];
  };
  return { portal, lookFor };
}

const titled = (count: number, name: string, category_id: unknown = 1) =>
  Array.from({ length: count }, (_, index) => ({ id: 1_000 + index, name: `${name} ${index}`, category_id }));

test.each<[string, ListedTitle[], [number, string], string[], number]>([
  [
    'is found by its id',
    [...titled(3, 'Up'), { id: 5, name: 'Up', category_id: 2 }],
    [5, 'Up'],
    ['5 in Comedy'],
    1,
  ],
  [
    'is one of many of that name',
    [...titled(40, 'Up'), { id: 5, name: 'Up', category_id: 2 }],
    [5, 'Up'],
    ['5 in Comedy'],
    5,
  ],
  [
    'is called like half of the portal',
    [...titled(400, 'It'), { id: 5, name: 'It', category_id: 2 }],
    [5, 'It'],
    [],
    3,
  ],
  ['has no name to ask for', [{ id: 5, name: '%', category_id: 2 }], [5, '%'], [], 0],
  [
    'is for adults now, which "all" leaves out',
    [{ id: 5, name: 'Up', category_id: 3 }],
    [5, 'Up'],
    ['5 in For Adults'],
    3,
  ],
  ['is for other accounts now', [{ id: 5, name: 'Up', category_id: 9 }], [5, 'Up'], [], 1],
])('a title that %s', async (_, titles, wanted, moved, questions) => {
  const { portal, lookFor } = portalWith(titles);
  expect(await lookFor(wanted)).toEqual([moved, 0]);
  expect(portal.questions).toBe(questions);
});

test.each(['*', undefined])(
  'where "all" names %s as category, the title is looked for in each',
  async (named) => {
    const { lookFor } = portalWith([], {
      search: async (_, categoryId) => {
        const items = categoryId === '*' || categoryId === '2' ? [{ id: 5, category_id: named }] : [];
        return { items, totalItems: items.length };
      },
    });
    expect(await lookFor([5, 'Up'])).toEqual([['5 in Comedy'], 0]);
  },
);

const many = Array.from({ length: 900 }, (_, index): [number, string] => [index, `Film ${index}`]);
const refuse = async () => {
  throw new StalkerProviderError('silent', 'provider gave no answer');
};
const everything = async () => ({ items: titled(10, 'New'), totalItems: 80_000 });

test.each<[string, Partial<TitleSearch>, number]>([
  ['has lost hundreds is asked for some, and for the others the next time', {}, 772],
  ['takes no notice of names is asked no more than others', { search: everything }, 772],
  ['has no answer to such questions keeps nothing alive', { search: refuse }, 0],
  ['has gone meanwhile costs nothing', { search: refuse, isThere: async () => false }, 900],
])('a portal that %s', async (_, change, left) => {
  const { lookFor } = portalWith([], change);
  expect(await lookFor(...many)).toEqual([[], left]);
});
