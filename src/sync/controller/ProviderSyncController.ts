import { logger } from '../../core/logging/logger';
import { createPublishedValue } from '../../core/publishedValue';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import { providerSyncCrypto } from '../../native/providerSyncCrypto';
import { playerPresentation } from '../../state/playback/playerPresentation';
import {
  blocked,
  type ProviderSyncBlocked,
  type ProviderSyncResult,
} from '../../state/providerSync/ProviderSyncResult';
import type {
  ProviderSyncActionKind,
  ProviderSyncRemoteState,
  ProviderSyncStatus,
} from '../../state/providerSync/ProviderSyncState';
import type {
  ProviderSync,
  ProviderSyncFacts,
  ProviderSyncOperations,
  ProviderSyncServices,
} from '../../state/providerSync/providerSync';
import type { ProviderSyncRuntime } from '../cloud/ProviderSyncRuntime';
import { errorCategory } from '../formats/syncLog';
import * as records from '../local/providerSyncRecords';
import { providerSyncVaultStore } from '../local/providerSyncVaultStore';
import { createProviderSyncBackupAfterDeletion } from '../operations/createProviderSyncBackup';
import { deleteProviderSyncBackup, type ExpectedRemote } from '../operations/deleteProviderSyncBackup';
import type { ProviderSyncOperationContext } from '../operations/ProviderSyncOperationContext';
import { resetAndRecreateProviderSyncFromLocal } from '../operations/resetAndRecreateProviderSync';
import { resumeProviderSyncPendingOperation } from '../operations/resumeProviderSyncPendingOperation';
import { rotateProviderSyncVault } from '../operations/rotateProviderSyncVault';
import {
  type ProviderSyncPassContext,
  resolveProviderSyncConflictUsingLocal,
  resolveProviderSyncConflictUsingRemote,
  runProviderSyncOnce,
} from '../operations/runProviderSyncOnce';
import { buildAppleProviderSyncDiagnostics } from '../status/buildProviderSyncDiagnostics';
import { initialAppleProviderSyncState, providerSyncRemoteStateForState } from '../status/providerSyncStatus';
import { AutomaticReconciliation } from './AutomaticReconciliation';
import { createOperationContext } from './createOperationContext';
import { LocalSyncState } from './LocalSyncState';
import { PairingAndMigration } from './PairingAndMigration';
import { StatusObserver } from './StatusObserver';
import { SyncMode } from './SyncMode';
import { SyncTurns } from './SyncTurns';
import {
  DISABLED,
  decideProviderSyncStart,
  ENABLED,
  isProviderSyncLocalReady,
  type ProviderSyncStartTrigger,
} from './syncModeRules';

type Operation = (context: ProviderSyncOperationContext, ended: AbortSignal) => Promise<ProviderSyncResult>;

/** Where a backup is of no use to anybody here, so that its files can go without a marker. */
const CANNOT_BE_OPENED = new Set([
  'missingPairing',
  'wrongVaultKey',
  'recoveryVerificationFailed',
  'unverifiedDeletion',
  'corruptPayload',
]);

/**
 * Many delete a provider to type it anew with its new password. Told of it in between, the other televisions would forget
 * all that was made of it.
 */
const TYPING_ANEW_MS = 1_800_000;

/** Of the change that the cloud held, as far as the status names one. */
function remoteMutationIdForAuthoritativeState(status: ProviderSyncStatus): string | undefined {
  return ('remoteMutationId' in status && status.remoteMutationId) || undefined;
}

/** Of all that the cloud held, readable or not. */
function remoteObservationIdForAuthoritativeState(status: ProviderSyncStatus): string | undefined {
  return 'observationId' in status ? status.observationId : undefined;
}

/** Whoever asks gets a result, whatever happens. */
async function orUnavailable<T>(
  kind: ProviderSyncActionKind,
  action: () => Promise<T>,
): Promise<T | ProviderSyncBlocked> {
  try {
    return await action();
  } catch (error) {
    const details = { action: kind, errorCategory: errorCategory(error) };
    logger.info('[provider-sync] action failed unexpectedly', details);
    return blocked('unavailable');
  }
}

/** Decides when an operation may run, keeps mode and status in step with what comes of it, and acts by itself. */
export class ProviderSyncController implements ProviderSync {
  readonly published = createPublishedValue<ProviderSyncFacts>({
    providerSyncState: initialAppleProviderSyncState(),
    providerSyncV2State: null,
    lastProviderSyncAt: null,
    isProviderSyncing: false,
  });

  readonly #runtime: ProviderSyncRuntime;
  readonly #services: ProviderSyncServices;
  readonly #local: LocalSyncState;
  readonly #mode = new SyncMode();
  readonly #turns = new SyncTurns<ProviderSyncResult>();
  readonly #observer: StatusObserver;
  readonly #pairing: PairingAndMigration;
  readonly #reconciliation: AutomaticReconciliation;
  /** When somebody last removed a provider here. */
  #removedAt = Number.NEGATIVE_INFINITY;

  constructor(runtime: ProviderSyncRuntime, services: ProviderSyncServices) {
    this.#runtime = runtime;
    this.#services = services;
    this.#local = new LocalSyncState(services);
    const createContext = (ended: AbortSignal) => this.#createContext(ended);
    this.#observer = new StatusObserver({
      turns: this.#turns,
      mode: this.#mode,
      isLocalReady: () => isProviderSyncLocalReady(services.readiness.published.get()),
      getConnectionState: () => runtime.getConnectionState(),
      createContext,
    });
    this.#pairing = new PairingAndMigration({
      pairing: runtime.pairing,
      mode: this.#mode,
      createContext,
      applySnapshot: (source, anchor, beforeCommit) =>
        this.#local.applyProviderSyncSource({ source, anchor, changedAt: source.createdAt, beforeCommit }),
    });
    this.#reconciliation = new AutomaticReconciliation({
      check: async () => {
        await this.#observer.refresh();
        return this.#outlook();
      },
      // A change that was cut off is finished or given up by the look itself.
      goesOnByItself: () => this.#mode.goesOnByItself || this.#observer.status.kind === 'pendingCommit',
      isEnabled: () => this.#mode.isEnabled,
      mayPass: async (trigger) =>
        (await records.hasProviderSyncConsent()) &&
        this.#decideStart(trigger) === 'run' &&
        !this.#mayBeTypingAnew(),
      pass: () => this.#passByItself(),
      isBusy: () => playerPresentation.getSnapshot().mode === 'fullscreen' || this.#mayBeTypingAnew(),
      hasNews: () => this.#observer.status.kind === 'remoteChanged',
    });
    for (const value of [this.#observer.published, this.#mode.lastProviderSyncAt, this.#turns.isBusy]) {
      value.subscribe(() => this.#publish());
    }
    this.#followRemovals();
  }

  readonly operations: ProviderSyncOperations = {
    checkProviderSyncCloud: async () => {
      this.#observer.dispatch({ type: 'actionStarted', kind: 'check' });
      try {
        return providerSyncRemoteStateForState(await this.#observer.refresh());
      } catch {
        const result = blocked('network');
        this.#observer.dispatch({ type: 'actionFinished', kind: 'check', result });
        return result;
      } finally {
        this.#reconciliation.follow(this.#outlook());
      }
    },

    syncProviderClouds: () =>
      this.#perform('sync', async () => {
        const hasConsent = await records.hasProviderSyncConsent();
        // Asked last: whoever turns sync off waits only for what has its turn by then.
        if (!hasConsent || !this.#mode.isEnabled) return blocked('unavailable');
        return this.#whenReady((context) => this.#pass(context, { allowInitialUpload: true }));
      }),

    enableProviderSync: () =>
      this.#perform('enable', async () => {
        if (this.#decideStart('manual') !== 'run') return blocked('localStateNotReady');
        await this.#mode.persist(ENABLED);
        return this.#inSlot((context) =>
          this.#pass(context, { allowInitialUpload: true, resumeOnSuccess: true }),
        );
      }),

    disableProviderSync: async () => {
      this.#observer.dispatch({ type: 'actionStarted', kind: 'disable' });
      await this.#disableAndWait();
      await this.#observer.refresh();
    },

    useProviderSyncCloud: () =>
      this.#perform('useRemote', () =>
        this.#observer.status.kind === 'remoteChanged'
          ? this.#restore()
          : this.#resolveConflict(resolveProviderSyncConflictUsingRemote),
      ),
    replaceProviderSyncCloud: () =>
      this.#perform('useLocal', () => this.#resolveConflict(resolveProviderSyncConflictUsingLocal)),

    rotateProviderSyncKey: () =>
      this.#perform('rotate', () =>
        this.#whenReady(async (context) => this.#mode.applyResult(await rotateProviderSyncVault(context))),
      ),

    deleteProviderSyncCloudBackup: () =>
      this.#perform('delete', () =>
        this.#afterDisabling(async (context, status, ended) =>
          this.#finishDeletion(context, status, await deleteProviderSyncBackup(context), ended),
        ),
      ),

    createNewProviderSyncBackup: () =>
      this.#perform('create', () =>
        this.#whenReady(async (context) => {
          // Before anything goes out: cut off from then on, it is finished without being asked for again.
          const setPendingOperation: typeof context.setPendingOperation = async (record) => {
            await this.#mode.persist(ENABLED);
            await context.setPendingOperation(record);
          };
          return this.#finishCreation(
            await createProviderSyncBackupAfterDeletion({ ...context, setPendingOperation }),
          );
        }),
      ),

    resetUnreadableProviderSyncCloudBackup: () => this.#reset(),
    replaceUnverifiedProviderSyncDeletion: () => this.#reset(),
    resetAndRecreateProviderSync: () => this.#reset(),

    resumeProviderSyncRecovery: () =>
      this.#perform('resume', () =>
        this.#whenReady(async (context) => {
          const result = await resumeProviderSyncPendingOperation(context);
          if (result.status === 'deleted') await this.#mode.endWithDeletion();
          else if (result.status !== 'blocked') await this.#mode.succeed();
          return result;
        }),
      ),

    migrateProviderSyncBackup: () =>
      this.#perform('migrate', async () =>
        this.#decideStart('manual') === 'run'
          ? this.#turns.run((ended) => this.#pairing.migrate(ended))
          : blocked('localStateNotReady'),
      ),
    beginProviderSyncPairing: () =>
      this.#perform('pair', () => this.#turns.run((ended) => this.#pairing.begin(ended))),
    approveProviderSyncPairing: (code) =>
      this.#perform('pair', () => this.#turns.run((ended) => this.#pairing.approve(code, ended))),
    completeProviderSyncPairing: (sessionId) => this.#completePairing(sessionId),
    pollProviderSyncV2PairingCompletion: async () => ({ status: 'temporaryError', reason: 'unavailable' }),
    cancelProviderSyncPairing: async (sessionId) => {
      this.#turns.endAll();
      await this.#runtime.pairing?.cancel(sessionId);
    },

    getProviderSyncSupportDiagnostics: () =>
      buildAppleProviderSyncDiagnostics({
        state: this.#observer.published.get(),
        crypto: providerSyncCrypto,
        getAnchor: records.getProviderSyncAnchor,
        getPendingOperation: records.getProviderSyncPendingOperation,
        vaultStore: providerSyncVaultStore,
      }),
  };

  readonly clearProviderSyncLocalState = async (options: { preserveRemoteBackup: true }): Promise<void> => {
    // In its turn: a look at the cloud beside it could store an anchor again, or bring providers back.
    await this.#disableAndWait(() => records.clearProviderSyncLocalState(options));
    this.#mode.lastProviderSyncAt.set(null);
    this.#services.readiness.markReady('syncMetadata');
  };

  readonly followSettings = (): void => this.#reconciliation.restart();

  start(): Off {
    let isStopped = false;
    const offReadiness = this.#services.readiness.published.subscribe(() => this.#reconciliation.restart());
    void this.#loadLocalState(() => !isStopped).finally(() => {
      if (isStopped) return;
      this.#services.readiness.markReady('syncMetadata');
      this.#reconciliation.start();
    });
    return () => {
      isStopped = true;
      offReadiness();
      this.#reconciliation.stop();
    };
  }

  async #loadLocalState(shouldContinue: () => boolean): Promise<void> {
    try {
      await records.clearLegacyProviderSyncOrchestrationState();
      // Somebody may have started the app anew in between, and removes the next one meanwhile.
      const removedAt = await records.getProviderRemovedAt();
      this.#removedAt = Math.max(this.#removedAt, removedAt);
      await this.#mode.restore(shouldContinue);
      // What is left of an earlier pairing can wait for the network.
      if (shouldContinue()) this.#runtime.pairing?.cleanup().catch(() => {});
    } catch (error) {
      const errorKind = { errorCategory: errorCategory(error) };
      if (shouldContinue()) logger.info('[provider-sync] local state load failed', errorKind);
    }
  }

  #followRemovals(): void {
    const { profiles } = this.#services;
    let before = profiles.getProfiles();
    profiles.published.subscribe(() => {
      const ids = new Set(profiles.getProfiles().map(({ id }) => id));
      const isRemoved = !before.every(({ id }) => ids.has(id));
      // What has gone from the cloud is no news to the others.
      if (isRemoved && !this.#local.isTakingOver) this.#noteRemoval();
      before = profiles.getProfiles();
    });
  }

  #noteRemoval(): void {
    this.#removedAt = clock.now();
    records.setProviderRemovedAt(this.#removedAt).catch((error) => {
      const errorKind = { errorCategory: errorCategory(error) };
      logger.info('[provider-sync] the time of a removal was not stored', errorKind);
    });
  }

  #mayBeTypingAnew(): boolean {
    return Math.abs(clock.now() - this.#removedAt) < TYPING_ANEW_MS;
  }

  #publish(): void {
    this.published.set({
      providerSyncState: this.#observer.published.get(),
      providerSyncV2State: null,
      lastProviderSyncAt: this.#mode.lastProviderSyncAt.get(),
      isProviderSyncing: this.#turns.isBusy.get(),
    });
  }

  #decideStart(trigger: ProviderSyncStartTrigger) {
    return decideProviderSyncStart(trigger, this.#services.readiness.published.get());
  }

  #createContext(ended: AbortSignal): Promise<ProviderSyncOperationContext> {
    return createOperationContext({ adapter: this.#runtime.adapter, local: this.#local, ended });
  }

  #inSlot(operation: Operation): Promise<ProviderSyncResult> {
    return this.#turns.run(async (ended) => operation(await this.#createContext(ended), ended));
  }

  async #whenReady(operation: Operation): Promise<ProviderSyncResult> {
    return this.#decideStart('manual') === 'run' ? this.#inSlot(operation) : blocked('localStateNotReady');
  }

  async #pass(
    context: ProviderSyncOperationContext,
    {
      mode = 'sync',
      allowInitialUpload,
      resumeOnSuccess = false,
    }: Pick<ProviderSyncPassContext, 'allowInitialUpload'> & {
      mode?: ProviderSyncPassContext['mode'];
      resumeOnSuccess?: boolean;
    },
  ): Promise<ProviderSyncResult> {
    const run = () =>
      runProviderSyncOnce({ ...context, mode, allowInitialUpload, allowLegacyMigration: false });
    let result = await run();
    // Another device may only have written between reading and writing here, and nobody has anything to decide.
    if (result.status === 'blocked' && result.reason === 'conflict') result = await run();
    return this.#mode.applyResult(result, { resumeOnSuccess });
  }

  async #passByItself(): Promise<ProviderSyncResult> {
    const result = await this.#inSlot((context) => {
      // People also remove a provider while the cloud is being read.
      const isOperationCurrent = () => context.isOperationCurrent() && !this.#mayBeTypingAnew();
      return this.#pass({ ...context, isOperationCurrent }, { allowInitialUpload: false });
    });
    // The status would go on telling of a change that has been taken over.
    if (result.status !== 'upToDate') await this.#observer.refresh();
    return result;
  }

  /** Runs what the person has asked for, and looks at the cloud anew afterwards. */
  async #perform(
    kind: ProviderSyncActionKind,
    action: () => Promise<ProviderSyncResult>,
  ): Promise<ProviderSyncResult> {
    this.#observer.dispatch({ type: 'actionStarted', kind });
    const result = await orUnavailable(kind, action);
    this.#observer.dispatch({ type: 'actionFinished', kind, result });
    await this.#observer.refresh().catch((error) => {
      const details = { action: kind, errorCategory: errorCategory(error) };
      logger.info('[provider-sync] post-action state inspection failed', details);
    });
    this.#reconciliation.follow(this.#outlook());
    return result;
  }

  /** What the last look has found, or what kept it from finishing a change that was cut off. */
  #outlook(): ProviderSyncRemoteState {
    const { obstacle, status } = this.#observer;
    return obstacle ? blocked(obstacle) : providerSyncRemoteStateForState(status);
  }

  /** What has been asked for by now ends first, then comes the turn of `next`. */
  async #disableAndWait(next: () => Promise<void> = async () => {}): Promise<void> {
    this.#turns.endAll();
    this.#observer.endLooks();
    await Promise.all([this.#turns.runAlone(next), this.#mode.persist(DISABLED)]);
  }

  /** Takes over what is new in the cloud. What is new here stays: nothing of it is in question. */
  async #restore(): Promise<ProviderSyncResult> {
    const resumeOnSuccess = await records.hasProviderSyncConsent();
    return this.#whenReady((context) =>
      this.#pass(context, { mode: 'restore', allowInitialUpload: false, resumeOnSuccess }),
    );
  }

  async #resolveConflict(
    resolve: typeof resolveProviderSyncConflictUsingRemote,
  ): Promise<ProviderSyncResult> {
    const { status } = this.#observer;
    if (status.kind !== 'conflict') return blocked('unavailable');
    const resumeOnSuccess = await records.hasProviderSyncConsent();
    return this.#whenReady(async (context) => {
      const expectedRemoteMutationId = status.remoteMutationId;
      const result = await resolve({ ...context, expectedRemoteMutationId });
      return this.#mode.applyResult(result, { resumeOnSuccess });
    });
  }

  /** The status is the one that the person has seen when they decided. */
  async #afterDisabling(
    operation: (
      context: ProviderSyncOperationContext & ExpectedRemote,
      status: ProviderSyncStatus,
      ended: AbortSignal,
    ) => Promise<ProviderSyncResult>,
  ): Promise<ProviderSyncResult> {
    const { status } = this.#observer;
    if (this.#decideStart('manual') !== 'run') return blocked('localStateNotReady');
    const expected: ExpectedRemote = {
      expectedRemoteMutationId: remoteMutationIdForAuthoritativeState(status),
      expectedRemoteObservationId: remoteObservationIdForAuthoritativeState(status),
    };
    await this.#disableAndWait();
    return this.#inSlot((context, ended) => operation({ ...context, ...expected }, status, ended));
  }

  /** A backup that no device can open any more would otherwise stand in the way of a new one for ever. */
  async #finishDeletion(
    context: ProviderSyncOperationContext,
    status: ProviderSyncStatus,
    result: ProviderSyncResult,
    ended: AbortSignal,
  ): Promise<ProviderSyncResult> {
    let outcome = result;
    if (result.status === 'blocked' && CANNOT_BE_OPENED.has(result.reason)) {
      const isLost =
        status.kind === 'needsPairing' || status.kind === 'unreadable' || status.kind === 'deleted';
      if (!isLost || context.adapter.discardUnreadable) return result;
      await this.#runtime.deleteBackup(ended);
      await context.vaultStore.clear();
      const revision = 'remoteRevision' in status ? status.remoteRevision : 0;
      outcome = { status: 'deleted', revision: Math.max(revision, 1) };
    }
    if (outcome.status === 'deleted') {
      await context.clearAnchor();
      await this.#mode.endWithDeletion();
    }
    return outcome;
  }

  async #finishCreation(result: ProviderSyncResult): Promise<ProviderSyncResult> {
    if (result.status === 'created') await this.#mode.succeed();
    return result;
  }

  #reset(): Promise<ProviderSyncResult> {
    return this.#perform('reset', async () => {
      if (this.#observer.status.kind === 'pendingCommit') return blocked('recoveryVerificationFailed');
      return this.#afterDisabling(async (context) =>
        this.#finishCreation(await resetAndRecreateProviderSyncFromLocal(context)),
      );
    });
  }

  /** Asked every other second while a code is shown: it counts as an action only when there is something to do. */
  async #completePairing(sessionId: string): Promise<ProviderSyncResult> {
    // One for both turns: it may be cancelled between them.
    const ended = this.#turns.watch();
    const answer = await orUnavailable('pair', () =>
      this.#turns.runAlone(() => this.#pairing.poll(sessionId, ended)),
    );
    if (answer.status !== 'success') return answer;
    return this.#perform('pair', () =>
      this.#turns.runAlone(() => this.#turns.whileBusy(() => this.#pairing.complete(answer, ended))),
    );
  }
}
