import type { ScopedIdentity } from '../libraryTypes';

interface PlayableItem extends ScopedIdentity {
  id: string;
  name: string;
  isAdult?: boolean;
  categoryId?: string;
}

/** What a stream takes over unchanged from whatever it plays. */
export function streamIdentity(item: PlayableItem) {
  const { id, name, providerId, providerName, providerItemId, libraryKey, isAdult, categoryId } = item;
  return { id, name, providerId, providerName, providerItemId, libraryKey, isAdult, categoryId };
}
