import type { CategoryNote } from './categoryNotes';
import type { CollectedItem, CollectedSection } from './collectStalkerSection';
import type { StalkerCategory } from './stalkerCategories';

export interface CollectedBatch {
  items: readonly CollectedItem[];
  category: StalkerCategory;
  /** Of the first item in its category. */
  place: number;
}

/** What a load has read of the films. Some portals keep their series among them: nobody has to read the lists twice. */
export interface FilmLists {
  list: unknown[] | undefined;
  /** Of the categories that were due. */
  notes: ReadonlyMap<string, CategoryNote>;
  collected: CollectedSection;
  series: readonly CollectedBatch[];
}

/** Whether the series are due where the films were, and lack what those lacked. */
export function tellOfSeries(
  { notes, collected }: FilmLists,
  due: readonly StalkerCategory[],
  noteOf: (category: StalkerCategory) => CategoryNote,
): boolean {
  const isSame = (category: StalkerCategory) =>
    notes.has(category.id) &&
    (collected.readings.get(category.id)?.isWhole || notes.get(category.id) === noteOf(category));
  return due.length === notes.size && due.every(isSame);
}
