/*
 * Checks that replacing an unreadable backup with a new one survives being cut off at any point.
 * Each test begins with a cloud backup whose key was never stored on this device. A wrapper lets a
 * chosen number of lasting calls through and then hangs, which imitates an app that is killed.
 * Afterwards the pending operation is resumed with a fresh context on the same cloud and local
 * stores, and the outcome is compared. Further tests cover a cloud that changed in between and one
 * that cannot discard.
 */
import { beforeEach, expect, test } from 'vitest';
import { MemoryCloud, operationContext, sourceWith } from '../../../tests/cloud/MemoryCloud';
import { webCrypto as crypto } from '../../native/syncCrypto/webCrypto';
import { encryptProviderSyncEnvelope } from '../formats/providerSyncEncryption';
import { clearProviderSyncLocalState, getProviderSyncAnchor } from '../local/providerSyncRecords';
import { providerSyncVaultStore } from '../local/providerSyncVaultStore';
import { createFirstSnapshot } from './createProviderSyncBackup';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';
import { recoverProviderSyncRemote } from './recoverProviderSyncRemote';
import { resetAndRecreateProviderSyncFromLocal } from './resetAndRecreateProviderSync';
import { resumeProviderSyncPendingOperation } from './resumeProviderSyncPendingOperation';

let cloud: MemoryCloud;
const device = { source: sourceWith('Home') };

/** The cloud holds a backup whose key nobody has any more. */
beforeEach(reset);
/**
 * A function of its own because the loop below needs a fresh start for each step, not just for
 * each test.
 */
async function reset(): Promise<void> {
  await clearProviderSyncLocalState({ preserveRemoteBackup: true });
  cloud = new MemoryCloud();
  await writeElsewhere();
}

async function writeElsewhere(): Promise<void> {
  // The key stays in this function and is not put into the vault store, which makes the backup
  // unreadable here.
  const vault = { vaultId: 'lost', key: 'ab'.repeat(32) };
  const change = { mutationId: 'theirs', sourceDeviceId: 'phone', createdAt: '2024-05-01T12:00:00.000Z' };
  const snapshot = createFirstSnapshot(sourceWith('Club'), vault, change);
  cloud.put(await encryptProviderSyncEnvelope(snapshot, vault.key, crypto));
}

/** From the chosen step on nothing that lasts is done, and nothing is answered. */
function dyingAfter(steps: number): { context: ProviderSyncOperationContext; death: Promise<'dead'> } {
  const context = operationContext(cloud, device);
  // One counter for context, vault store and adapter together, so a step is the nth lasting call
  // in whatever module it falls.
  let left = steps;
  let die = (_: 'dead') => {};
  const death = new Promise<'dead'>((resolve) => {
    die = resolve;
  });
  const mortal = <T extends object, K extends keyof T>(module: T, ...names: K[]): Pick<T, K> => {
    const wrapped = names.map((name) => [
      name,
      (...args: unknown[]) => {
        // With 2 steps the first two calls bring the counter to 1 and 0 and run; the third brings
        // it to -1 and dies before doing anything.
        left -= 1;
        // Called on its module, since a method taken off its object would lose its 'this'.
        if (left >= 0) return (module[name] as (...args: unknown[]) => unknown).call(module, ...args);
        die('dead');
        // Never settles, so the code under test stays at this call as if the process had ended. A
        // rejection would instead run its error handling, which a killed app does not get to do.
        return new Promise(() => {});
      },
    ]);
    return Object.fromEntries(wrapped);
  };
  return {
    death,
    context: {
      ...context,
      ...mortal(context, 'setAnchor', 'setPendingOperation', 'clearPendingOperation'),
      vaultStore: {
        ...context.vaultStore,
        ...mortal(context.vaultStore, 'stage', 'activate', 'clearStaged'),
      },
      adapter: { read: () => cloud.read(), ...mortal(cloud, 'write', 'discardUnreadable') },
    },
  };
}

const resume = () => resumeProviderSyncPendingOperation(operationContext(cloud, device));

async function contentOfCloud(): Promise<unknown> {
  const read = await cloud.read();
  if (read.status !== 'success') return read.status;
  // Opening may itself promote a staged key and would then leave an unproven anchor. The check
  // below for a missing 'isUnproven' therefore also shows that the reset or its resumption
  // activated the key.
  const opened = await recoverProviderSyncRemote(operationContext(cloud, device), read);
  return opened.status === 'active' ? opened.snapshot.profiles.map(({ name }) => name) : opened;
}

test('a reset that is cut off at any step is finished later, or has not begun', async () => {
  // Has no upper bound: it ends at the first step count that lets the reset run through.
  for (let step = 0; ; step += 1) {
    await reset();
    const { context, death } = dyingAfter(step);
    // A killed reset never answers, so the race with its death is what lets the test go on.
    const result = await Promise.race([resetAndRecreateProviderSyncFromLocal(context), death]);
    const resumed = await resume();
    const told = `killed at step ${step}, then ${JSON.stringify(resumed)}`;
    expect(await context.getPendingOperation(), told).toBeNull();
    // With 0 or 1 calls let through, the old backup is still in the cloud and there is nothing to
    // resume, so its key is still missing.
    if (step < 2) {
      // The key alone was staged.
      expect(await contentOfCloud(), told).toEqual({ status: 'blocked', reason: 'missingPairing' });
      continue;
    }
    expect(await contentOfCloud(), told).toEqual(['Home']);
    expect(await providerSyncVaultStore.readStaged(), told).toBeNull();
    expect(await getProviderSyncAnchor(), told).toMatchObject({ revision: 1 });
    expect(await getProviderSyncAnchor(), told).not.toHaveProperty('isUnproven');
    // The state was right after the resumption, but the reset itself did not finish; try one call
    // more.
    if (result === 'dead') continue;
    expect(result).toEqual({ status: 'created', revision: 1 });
    // Guards the test itself: finishing at step 8 or later means that at least eight calls were
    // counted. If the wrapper missed some, the loop would end early and prove little.
    expect(step).toBeGreaterThan(7);
    return;
  }
});

test('it stops where another device has gone on, at once or when it is resumed', async () => {
  const read = await cloud.read();
  // The mutation is the one in the cloud but the observation is not, so this mismatch alone has to
  // stop the reset.
  const seen = { expectedRemoteMutationId: 'theirs', expectedRemoteObservationId: 'another answer' };
  const context = operationContext(cloud, device);
  expect(await resetAndRecreateProviderSyncFromLocal({ ...context, ...seen })).toEqual({
    status: 'blocked',
    reason: 'conflict',
  });
  // The refusal must come before the old backup is discarded.
  expect(await cloud.read()).toEqual(read);

  // Four calls are past the point where the pending operation is recorded, so there is something
  // to resume when the other device writes.
  const { context: mortal, death } = dyingAfter(4);
  await Promise.race([resetAndRecreateProviderSyncFromLocal(mortal), death]);
  await writeElsewhere();
  expect(await resume()).toEqual({ status: 'blocked', reason: 'conflict' });
  expect(await context.getPendingOperation()).toBeNull();
  // The abandoned reset must also give up its staged key, which belongs to a backup that will not
  // be written.
  expect(await providerSyncVaultStore.readStaged()).toBeNull();
});

test('a cloud that cannot discard is left as it is', async () => {
  // This adapter has no discardUnreadable, and its write rejects, so an attempt to write would not
  // end as 'unavailable' unnoticed.
  const context = operationContext(
    { read: () => cloud.read(), write: () => Promise.reject(new Error('written')) },
    device,
  );
  expect(await resetAndRecreateProviderSyncFromLocal(context)).toEqual({
    status: 'blocked',
    reason: 'unavailable',
  });
  expect(await context.getPendingOperation()).toBeNull();
});
