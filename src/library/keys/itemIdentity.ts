import type { LibraryKey } from '../libraryTypes';
import { type LibraryKeyParts, parseLibraryKey } from './libraryKey';

/** The identity fields of a library item, a collection entry or a search hit, scoped or not. */
export interface ItemIdentity {
  id?: string | number;
  libraryKey?: LibraryKey;
  providerId?: string;
  providerItemId?: string;
}

function keyParts({ libraryKey, id }: ItemIdentity): LibraryKeyParts | null {
  return (typeof libraryKey === 'string' && parseLibraryKey(libraryKey)) || parseLibraryKey(String(id));
}

/** The item id as the provider itself knows it. */
export function getRawProviderItemId(item: ItemIdentity): string {
  return item.providerItemId || (keyParts(item)?.itemId ?? String(item.id));
}

export function getScopedProviderId(item: ItemIdentity, fallbackProviderId: string): string;
export function getScopedProviderId(item: ItemIdentity, fallbackProviderId?: string): string | undefined;
export function getScopedProviderId(item: ItemIdentity, fallbackProviderId?: string): string | undefined {
  return item.providerId || (keyParts(item)?.providerId ?? fallbackProviderId);
}

/** The id by which favourites know the item. */
export function getScopedItemId(item: ItemIdentity): string {
  return item.libraryKey || String(item.id);
}
