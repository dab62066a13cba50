import type { StalkerCategory } from './stalkerCategories';

/**
 * What the library notes of a category from load to load: how many items it had when it was last read to its end, and the
 * complement of that number (`~`) once it is due again. Nothing when it was never read.
 */
export type CategoryNote = number | null;

const isDue = (note: CategoryNote) => note === null || note < 0;

export const noteDueAgain = (note: CategoryNote): CategoryNote => (note === null || note < 0 ? note : ~note);

/** The library has got so many more without reading the category. */
export const noteMore = (note: CategoryNote, count: number): CategoryNote =>
  note === null ? null : note < 0 ? note - count : note + count;

export const readCountOf = (note: CategoryNote): number => (note !== null && note < 0 ? ~note : (note ?? 0));

/** A refresh goes through all of them, other loads through what the last one has left. What the library lacks comes first. */
export function chooseDueCategories(
  categories: readonly StalkerCategory[],
  noteOf: (category: StalkerCategory) => CategoryNote,
  isRefresh: boolean,
): StalkerCategory[] {
  const due = categories.filter((category) => isDue(noteOf(category)));
  const missing = due.filter((category) => noteOf(category) === null);
  const wanted = isRefresh || due.length === 0 ? categories : due;
  return [...new Set([...missing, ...due, ...wanted])];
}
