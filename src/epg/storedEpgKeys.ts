import { type EpgLookupChannel, getEpgLookupKeysForChannel } from '../library/epgLookup/epgLookupKeys';
import { isLibraryKey } from '../library/keys/libraryKey';

/**
 * The keys under which the guide database files a channel's programmes. Each provider has a guide of its own there,
 * so its library keys are none of them: what lay under one would hide the rest of the channel's guide.
 */
export function storedEpgKeys(channel: EpgLookupChannel): string[] {
  return getEpgLookupKeysForChannel(channel).filter((key) => !isLibraryKey(key));
}
