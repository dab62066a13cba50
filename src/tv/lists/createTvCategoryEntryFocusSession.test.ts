/*
 * Walks one session through two openings of a rail to pin when a focus request is granted.
 */
import { expect, test } from 'vitest';
import { createTvCategoryEntryFocusSession } from './createTvCategoryEntryFocusSession';

test('focus enters once for each opening, and not after the user has moved it', () => {
  const session = createTvCategoryEntryFocusSession();
  // Generations start at 1, so the 0 put in for null matches no opening and the checks below would
  // fail.
  const first = session.updateNavigation(true) ?? 0;
  expect(session.updateNavigation(true)).toBeNull();
  expect([session.request(first), session.request(first), session.isPending(first)]).toEqual([
    true,
    false,
    true,
  ]);
  session.accept();
  expect([session.isPending(first), session.request(first)]).toEqual([false, false]);
  expect(session.updateNavigation(false)).toBeNull();
  const second = session.updateNavigation(true) ?? 0;
  // The rail is active again, yet the first generation is refused because the second has replaced
  // it.
  expect([session.request(first), session.request(second)]).toEqual([false, true]);
  session.updateNavigation(false);
  expect([session.isPending(second), session.request(second)]).toEqual([false, false]);
});
