export type ProviderSyncDeletionKind = 'authenticatedDeletion' | 'forcedDiscard' | 'unverifiedDeletion';

/** What the journal keeps of a change of several steps until all of them are done. */
export interface ProviderSyncPendingOperation {
  operation: 'create' | 'delete' | 'download' | 'migration' | 'reset' | 'rotation' | 'upload';
  phase: 'prepared' | 'markerConfirmed' | 'activeConfirmed' | 'deletionConfirmed' | 'cleanupConfirmed';
  vaultId: string;
  mutationId: string;
  revision: number;
  /** ISO 8601. */
  startedAt: string;
  markerMutationId?: string;
  parentMutationId?: string | null;
  parentRevision?: number | null;
  /** Of what an upload sends: by it this device knows later whether anything has changed here since. */
  contentDigest?: string;
  providersDigest?: string;
  providerThings?: string[];
  things?: number[];
  /** Something that nobody had before an upload: a later revision that has it builds on that upload. */
  addition?: string;
  deletionKind?: Exclude<ProviderSyncDeletionKind, 'unverifiedDeletion'>;
}
