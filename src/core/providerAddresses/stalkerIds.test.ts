import { expect, test } from 'vitest';
import {
  isStalkerSessionExpiredMessage,
  normalizeStalkerCategoryId,
  normalizeStalkerMediaId,
} from './stalkerIds';

test('ids are found under the names that portals use', () => {
  const categories = [{ id: ' ', category_id: 7 }, { genre_id: 'ALL' }, '*', 0, ['7'], { title: 'News' }, ''];
  expect(categories.map(normalizeStalkerCategoryId)).toEqual([
    '7',
    '*',
    '*',
    '0',
    undefined,
    undefined,
    undefined,
  ]);
  const media = [{ id: '0', stream_id: 5 }, { id: 0, series_id: ' ' }, '5', null];
  expect(media.map(normalizeStalkerMediaId)).toEqual(['5', undefined, undefined, undefined]);
});

test('an expired sign-in is told from other failures', () => {
  const messages = ['Error: SESSION EXPIRED', 'Unauthorised', 'Access denied.', 'token expired', 401];
  expect(messages.map(isStalkerSessionExpiredMessage)).toEqual([true, true, true, false, false]);
});
