import { expect, test } from 'vitest';
import { findPlaybackCommand } from './findPlaybackCommand';
import type { PortalCall } from './PortalConnection';

/** Most portals have a film in several categories, and the library has it in the first. */
test.each([
  ['every second film lies in another category', { before: 500, count: 1000 }, 1000],
  ['forty new films have come', { before: 500, count: 1960 }, 540],
])('a film is found on the first pages where %s', async (_, place, position) => {
  const asked: unknown[] = [];
  const call: PortalCall = async (_action, { p }) => {
    asked.push(p);
    const first = (Number(p) - 1) * 14;
    const data = Array.from({ length: Math.min(14, 2000 - first) }, (_, index) => ({
      id: first + index + 1,
      cmd: `film ${first + index}`,
    }));
    return { js: { total_items: 2000, max_page_items: 14, cur_page: 0, data } };
  };
  const film = { section: 'vod', mediaId: String(position + 1), categoryId: '6', place } as const;
  const scope = { deadline: Number.POSITIVE_INFINITY };
  expect(await findPlaybackCommand(call, film, { pages: 10 }, scope)).toBe(`film ${position}`);
  expect(asked.length).toBeLessThanOrEqual(3);
});
