import type { ProviderLibraryDataGroup } from '../../browse/libraryGroups';
import { resolvePlayerLiveCategoryTitle } from '../../browse/resolvePlayerLiveCategoryTitle';
import type { LibraryChannel, LibraryKey } from '../../library/libraryTypes';
import type { Scoped } from '../../library/scoping/scopeProviderLibraryItem';

export type DrawerChannel = Scoped<LibraryChannel>;

/** Where the channels of the drawer come from. */
export type DrawerSource =
  /** The neighbours of the playing channel. */
  | { kind: 'current' }
  /** The category that was chosen in the drawer beside. */
  | { kind: 'category' }
  /** The category that a channel was chosen from, until that channel has neighbours of its own. */
  | {
      kind: 'categorySnapshot';
      categoryTitle: string;
      channels: readonly DrawerChannel[];
      selected: DrawerChannel;
    };

/** Whether the neighbours of the playing channel can take the place of the list that it was chosen from. */
export function shouldUseCurrentPlayerChannelWindow(input: {
  source: DrawerSource;
  currentChannels: readonly DrawerChannel[];
  groups: readonly ProviderLibraryDataGroup[];
  categoryHasMore: boolean;
}): boolean {
  const { source, currentChannels, groups, categoryHasMore } = input;
  if (source.kind !== 'categorySnapshot' || categoryHasMore) return false;
  const known = new Map(currentChannels.map((channel) => [channel.libraryKey, channel]));
  const selected = known.get(source.selected.libraryKey);
  return (
    selected !== undefined &&
    source.channels.every(({ libraryKey }) => known.has(libraryKey)) &&
    resolvePlayerLiveCategoryTitle(groups, selected, source.categoryTitle) === source.categoryTitle
  );
}

/** Channels with a lock of their own ask for a PIN, and only the live tab can do that. */
export function withoutLocked(
  channels: readonly DrawerChannel[],
  lockedChannels: readonly LibraryKey[],
): readonly DrawerChannel[] {
  return channels.filter(({ libraryKey }) => !lockedChannels.includes(libraryKey));
}
