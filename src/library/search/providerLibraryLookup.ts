import { getRawProviderItemId, getScopedProviderId } from '../keys/itemIdentity';

/** Any id or record by which a screen knows an item. */
export type ProviderLibraryLookupTarget =
  | string
  | {
      id?: string | number | null;
      providerId?: string | null;
      providerItemId?: string | null;
      libraryKey?: string | null;
    };

/** The provider and the item id to read the target's record with. */
export function resolveProviderLibraryLookup(
  target: ProviderLibraryLookupTarget,
  fallbackProviderId: string | null | undefined,
): { providerId: string; itemId: string } | null {
  const record = typeof target === 'string' ? { id: target } : target;
  const identity = {
    id: record.id ?? '',
    providerId: record.providerId ?? undefined,
    providerItemId: record.providerItemId ?? undefined,
    libraryKey: record.libraryKey ?? undefined,
  };
  const providerId = getScopedProviderId(identity, fallbackProviderId ?? undefined);
  const itemId = getRawProviderItemId(identity);
  return providerId && itemId ? { providerId, itemId } : null;
}
