/** Where a revision stands: each but the first names the one that it follows. */
export interface ProviderSyncLineage {
  vaultId: string;
  revision: number;
  parentRevision: number | null;
  parentMutationId: string | null;
  /** Of the change that wrote this revision. */
  mutationId: string;
  sourceDeviceId: string;
  /** ISO 8601. */
  createdAt: string;
}

export const LINEAGE_MEMBERS = [
  'vaultId',
  'revision',
  'parentRevision',
  'parentMutationId',
  'mutationId',
  'sourceDeviceId',
  'createdAt',
] as const satisfies (keyof ProviderSyncLineage)[];

export function isUnbrokenLineage({
  revision,
  parentRevision,
  parentMutationId,
}: Pick<ProviderSyncLineage, 'revision' | 'parentRevision' | 'parentMutationId'>): boolean {
  return revision === 1
    ? parentRevision === null && parentMutationId === null
    : parentRevision === revision - 1 && !!parentMutationId;
}
