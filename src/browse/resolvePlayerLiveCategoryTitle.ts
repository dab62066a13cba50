/*
 * Finds a group title for a channel in falling order of certainty: by provider and category id, by
 * the known title if a group still has it, by the channel's group name within its provider, and at
 * last the first group.
 */
import type { LibraryChannel } from '../library/libraryTypes';
import type { ProviderLibraryDataGroup } from './libraryGroups';

/** The category that a channel stands in. Names alone may be those of another provider's category. */
export function resolvePlayerLiveCategoryTitle(
  groups: readonly ProviderLibraryDataGroup[],
  channel: LibraryChannel | null,
  knownTitle: string | null | undefined,
): string | undefined {
  const isOfProvider = ({ providerId }: ProviderLibraryDataGroup) => providerId === channel?.providerId;
  const byId = groups.find((group) => isOfProvider(group) && group.categoryId === channel?.categoryId);
  // Without the second check, a channel that has no category id could match a group that has none
  // either.
  if (byId && channel?.categoryId) return byId.title;
  if (knownTitle && groups.some(({ title }) => title === knownTitle)) return knownTitle;
  const name = channel?.group;
  // For the name "News" this takes "News" or "News · South", but not "Newsreel".
  const byName =
    name &&
    groups.find(
      (group) => isOfProvider(group) && (group.title === name || group.title.startsWith(`${name} · `)),
    );
  return (byName || groups[0])?.title;
}
