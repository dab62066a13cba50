import type { LibraryChannel, LibraryMovie, LibrarySeries } from '../../library/libraryTypes';
import type { Scoped } from '../../library/scoping/scopeProviderLibraryItem';
import type { ProviderLibraryDataGroup } from '../libraryGroups';

export type RowItem = Scoped<LibraryChannel> | Scoped<LibraryMovie> | Scoped<LibrarySeries>;

/** Where a row stands among its like; an index of -1 is unknown. */
export interface RowPlace {
  index: number;
  total: number;
}

/** What a menu is open for. The place is the one in the order screen's list, when it was asked for there. */
export type RowMenuTarget =
  | { kind: 'category'; group: ProviderLibraryDataGroup }
  | { kind: 'channel'; channel: Scoped<LibraryChannel>; place?: RowPlace }
  | { kind: 'title'; title: Scoped<LibraryMovie> | Scoped<LibrarySeries>; place?: RowPlace };

export const targetOf = (item: RowItem, place?: RowPlace): RowMenuTarget =>
  'url' in item ? { kind: 'channel', channel: item, place } : { kind: 'title', title: item, place };
