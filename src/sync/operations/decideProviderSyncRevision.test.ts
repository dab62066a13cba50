/*
 * Checks the decision table with one fixed anchor at revision 4 and a remote lineage that varies
 * from row to row. The digests are plain words: 'agreed' is the content of the anchor, and
 * anything else counts as a change on that side.
 */
import { expect, test } from 'vitest';
import { decideProviderSyncRevision, type ProviderSyncRevisionDecision } from './decideProviderSyncRevision';

const anchor = { vaultId: 'vault', revision: 4, mutationId: 'change-4', contentDigest: 'agreed' };
/**
 * Builds an unbroken lineage by default: at(5) has parentRevision 4 and the parent 'change-4',
 * which is the anchor's mutation. Rows break a single member to reach one branch.
 */
const at = (revision: number, parentMutationId: string | null = `change-${revision - 1}`) => ({
  vaultId: 'vault',
  revision,
  parentRevision: revision === 1 ? null : revision - 1,
  parentMutationId,
  mutationId: `change-${revision}`,
  sourceDeviceId: 'tv',
  createdAt: '2024-05-01T12:00:00.000Z',
});

// The columns are title, remote lineage, local digest, remote digest and decision. At revision 7
// the parent is 'change-6', which the anchor cannot check, so there only the digests decide.
test.each<[string, ReturnType<typeof at>, here: string, there: string, ProviderSyncRevisionDecision]>([
  ['nothing has changed', at(4), 'agreed', 'agreed', 'upToDate'],
  ['only this device has', at(4), 'mine', 'agreed', 'uploadLocal'],
  ['only the cloud has', at(5), 'agreed', 'theirs', 'downloadRemote'],
  ['only the cloud has, more than once', at(6), 'agreed', 'theirs', 'downloadRemote'],
  ['both have', at(5), 'mine', 'theirs', 'conflict'],
  ['both have, the cloud more than once', at(7), 'mine', 'theirs', 'conflict'],
  ['both have, to the same', at(5), 'theirs', 'theirs', 'sameContent'],
  ['both have, to the same, the cloud more than once', at(7), 'theirs', 'theirs', 'sameContent'],
  ['the next one follows another change', at(5, 'other'), 'agreed', 'theirs', 'conflict'],
  ['the same, and both have', at(5, 'other'), 'mine', 'theirs', 'conflict'],
  ['another change has the same number', { ...at(4), mutationId: 'other' }, 'agreed', 'agreed', 'conflict'],
  ['the cloud has gone back', at(3), 'agreed', 'agreed', 'remoteBehind'],
  ['it is another backup', { ...at(4), vaultId: 'other' }, 'agreed', 'agreed', 'blocked'],
  ['its chain has a gap', { ...at(5), parentRevision: 3 }, 'agreed', 'agreed', 'blocked'],
  ['its chain names no parent', at(5, null), 'agreed', 'agreed', 'blocked'],
  ['its first revision has a parent', { ...at(1, null), parentRevision: 0 }, 'agreed', 'agreed', 'blocked'],
])('%s', (_, remote, localContentDigest, remoteContentDigest, decision) => {
  expect(decideProviderSyncRevision({ anchor, localContentDigest, remoteContentDigest, remote })).toBe(
    decision,
  );
});
