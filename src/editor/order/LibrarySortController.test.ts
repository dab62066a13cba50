/*
 * Drives the sort controller without a screen and checks both ends: the state it publishes, and
 * what the stage library was asked to read and move. Each test starts with 250 rows, and some open
 * another list for a different size or first row. A key is the row's number in the first order, so
 * key 5 starts at index 4.
 */
import { beforeEach, expect, test } from 'vitest';
import { LibraryToEdit } from '../../../tests/stage/LibraryToEdit';
import { LibrarySortController } from './LibrarySortController';

let library: LibraryToEdit;
let controller: LibrarySortController;

const state = () => controller.published.get();
const keys = () => Array.from({ length: state().rows.length }, (_, index) => state().rows.at(index)?.key);
/**
 * Needed after loadMore, follow and retry, which return no promise to wait for.
 */
const settled = () => expect.poll(() => state().loading || state().saving || state().jumping).toBe(false);

async function open(count: number, initialKey: string | null = null): Promise<void> {
  library = new LibraryToEdit(count);
  controller = new LibrarySortController({ kind: 'favorites' }, initialKey, library.revision, library);
  controller.start();
  await settled();
}
beforeEach(() => open(250));

// Row 5 starts at index 4. With the focus on 8, at index 7, the place is 7 + 1 = 8, so it goes
// before key 9; once it has left its old place, it ends at position 8. With the focus on 2 the
// place is index 1 itself, which is position 2.
test.each([
  ['below the row on the way down', '8', '9', 8],
  ['above it on the way up', '2', '2', 2],
  ['at the end', '250', null, 250],
  ['on the next page, which is not read yet', '100', '101', 100],
])('a held row lands %s', async (_place, focused, before, position) => {
  // A row that has not been read cannot be aimed at, so the jump reads the list to its end first.
  if (focused === '250') await controller.jump(250);
  await controller.pick('5');
  controller.previewAt(focused);
  await controller.drop();
  expect(library.moves).toEqual([
    { scope: { kind: 'favorites' }, targetKey: '5', beforeKey: before, expectedRevision: 1 },
  ]);
  expect(state()).toMatchObject({ heldKey: null, focusWish: { key: '5' }, error: null });
  expect(state().lastMove).toEqual({ title: 'Title 5', position, total: 250 });
  expect(state().rows.indexOf('5')).toBe(position - 1);
});

test('rows are read as far as somebody goes', async () => {
  expect([library.reads, state().focusWish]).toEqual([[0], { key: '1' }]);
  controller.loadMore();
  // Still asks for more than 100 rows, as the first page is all there is yet: one read answers
  // both calls.
  controller.loadMore();
  await settled();
  expect(library.reads).toEqual([0, 100]);
  // Places are whole numbers from 1 to the total, here 250; anything else returns before the focus
  // is touched.
  for (const position of [0, 2.5, 251, Number.NaN]) await controller.jump(position);
  expect(state().focusWish).toEqual({ key: '1' });
  await controller.jump(250);
  expect([library.reads, state().focusWish]).toEqual([[0, 100, 200], { key: '250' }]);

  await open(250, '230');
  expect([library.reads, state().focusWish]).toEqual([[0, 100, 200], { key: '230' }]);
  // Only the whole list can show that a key is missing, hence three reads before the first row is
  // taken.
  await open(250, 'gone');
  expect([library.reads.length, state().focusWish]).toEqual([3, { key: '1' }]);
  await open(0);
  expect([library.reads, keys(), state().focusWish]).toEqual([[0], [], null]);
});

test('what is put back or dropped where it was is not written', async () => {
  await controller.pick('3');
  controller.previewAt('6');
  expect([controller.handleBack(), controller.handleBack()]).toEqual([true, false]);
  expect(state()).toMatchObject({ heldKey: null, previewKey: null, focusWish: { key: '3' } });
  await controller.pick('3');
  // No row was aimed at after the pick, so the hold has no destination and the save is skipped.
  await controller.drop();
  expect([library.moves, state().lastMove]).toEqual([[], null]);
});

test('only the controller sends the focus anywhere', async () => {
  await controller.pick('3');
  controller.previewAt('5');
  await controller.drop();
  const wish = state().focusWish;
  controller.previewAt('9');
  controller.loadMore();
  await settled();
  expect(state().focusWish).toBe(wish);

  library.change();
  controller.follow(library.revision);
  await settled();
  // Same key, but a new object: that is what makes it a new wish.
  expect(state().focusWish).not.toBe(wish);
  expect(state().focusWish).toEqual({ key: '3' });
});

test('a change of the library puts the held row back and reads the list again', async () => {
  await controller.pick('3');
  library.change();
  library.order.reverse();
  controller.follow(library.revision);
  expect([state().heldKey, keys()[0]], 'the old rows stay until the new ones are there').toEqual([null, '1']);
  await settled();
  expect([keys()[0], state().error]).toEqual(['250', null]);
});

test('a move that comes too late is told, and its row has the focus', async () => {
  await controller.pick('120');
  expect(state().heldKey, 'it is looked for first').toBe('120');
  controller.previewAt('4');
  // The controller is not told, so the move still carries the revision from the pick and is
  // refused.
  library.change();
  await controller.drop();
  expect(state().error).toEqual(new Error('Library changed; try again'));
  expect([state().heldKey, state().focusWish, state().rows.indexOf('120')]).toEqual([
    null,
    { key: '120' },
    119,
  ]);
  controller.retry();
  await settled();
  expect(state().error).toBeNull();
});

test('a change during a save is caught up with after it', async () => {
  await controller.pick('3');
  controller.previewAt('5');
  let changes = 0;
  library.beforeAnswer = async () => {
    // Once while the move is saved, its own change, and once while the list is read again.
    changes += 1;
    // The second answer belongs to the reading after the move. While saving, follow only notes the
    // revision; drop then finds the list older than that and reads once more, without a second
    // move.
    if (changes === 2) library.change();
    controller.follow(library.revision);
  };
  await controller.drop();
  await settled();
  expect([state().error, state().rows.indexOf('3'), library.moves.length]).toEqual([null, 4, 1]);
});

test('nothing is shown once the screen has gone, and the move lands all the same', async () => {
  await controller.pick('3');
  controller.previewAt('5');
  // Ends the controller before the move is answered, so the save returns without reading the rows
  // again.
  library.beforeAnswer = async () => controller.end();
  const { rows } = state();
  await controller.drop();
  expect([state().rows, state().lastMove, library.order.slice(0, 5)]).toEqual([
    rows,
    null,
    ['1', '2', '4', '5', '3'],
  ]);
});
