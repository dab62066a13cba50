import { joinRecentlyWatched } from '../../library/collections/recentlyWatched';
import { type ProviderSyncSource, providerOfEntry, sourceOf } from '../formats/ProviderSyncSource';

/** What was watched here and elsewhere, and everything else as one side has it. The provider on the screen stays. */
export function joinWatched({
  local,
  remote,
  settings,
}: Record<'local' | 'remote' | 'settings', ProviderSyncSource>): ProviderSyncSource {
  const ids = new Set(settings.profiles.map(({ id }) => id));
  const isListed = (entry: ProviderSyncSource['recentlyWatched'][number]) => ids.has(providerOfEntry(entry));
  const { currentProviderId: shownId } = local;
  return {
    ...sourceOf(settings),
    currentProviderId: shownId !== null && ids.has(shownId) ? shownId : settings.currentProviderId,
    recentlyWatched: joinRecentlyWatched(
      remote.recentlyWatched.filter(isListed),
      local.recentlyWatched.filter(isListed),
    ),
  };
}
