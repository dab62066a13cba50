import { createPublishedValue } from '../../src/core/publishedValue';
import { createIdleProviderSync } from '../../src/state/providerSync/createIdleProviderSync';
import type { ProviderSyncResult } from '../../src/state/providerSync/ProviderSyncResult';
import type {
  ProviderSyncActionKind,
  ProviderSyncState,
  ProviderSyncStatus,
} from '../../src/state/providerSync/ProviderSyncState';
import type { ProviderSyncFacts, ProviderSyncOperations } from '../../src/state/providerSync/providerSync';
import type { ProviderSyncRuntime } from '../../src/sync/cloud/ProviderSyncRuntime';
import { initialAppleProviderSyncState } from '../../src/sync/status/providerSyncStatus';
import {
  type ProviderSyncStateAction,
  reduceAppleProviderSyncState,
} from '../../src/sync/status/reduceProviderSyncState';

const remote = { remoteRevision: 3, remoteMutationId: 'm' };
const pending = {
  operation: 'upload',
  phase: 'activeConfirmed',
  vaultId: 'v',
  mutationId: 'm',
  revision: 3,
  startedAt: '2030-01-01T00:00:00.000Z',
} as const;

/** One status of each kind that people meet. */
export const SYNC_STATUS = {
  loading: { kind: 'loading' },
  signedOut: { kind: 'accountUnavailable', accountState: 'disconnected' },
  offline: { kind: 'temporaryError', reason: 'network' },
  empty: { kind: 'empty' },
  ready: { kind: 'ready', revision: 3, remoteMutationId: 'm' },
  remoteChanged: { kind: 'remoteChanged', revision: 3, remoteMutationId: 'm' },
  conflict: { kind: 'conflict', localDigest: 'a', remoteDigest: 'b', anchorStatus: 'stale', ...remote },
  needsPairing: { kind: 'needsPairing', reason: 'missingPairing', ...remote },
  legacy: { kind: 'legacy', format: 'legacy' },
  pending: { kind: 'pendingCommit', pending },
} as const satisfies Record<string, ProviderSyncStatus>;

interface Step {
  result?: ProviderSyncResult;
  /** What the next look at the cloud finds. */
  status?: ProviderSyncStatus;
}

/** For tests of what people see: provider sync that answers as it is told, when it is told. */
export class ScriptedProviderSync {
  readonly log: string[] = [];
  readonly published = createPublishedValue<ProviderSyncFacts>({
    providerSyncState: initialAppleProviderSyncState(),
    providerSyncV2State: null,
    lastProviderSyncAt: null,
    isProviderSyncing: false,
  });
  readonly runtime = {
    displayName: 'Google Drive',
    adapter: {},
    pairing: {},
    getConnectionState: async () => 'connected',
    authorize: async () => {
      const { status } = await this.#answer('authorize');
      if (!status) throw Object.assign(new Error('refused'), { code: 'E_GOOGLE_AUTH_CANCELLED' });
      this.#found = status;
    },
  } as unknown as ProviderSyncRuntime;
  readonly operations: ProviderSyncOperations;
  #found: ProviderSyncStatus;
  #answers: ((step: Step) => void)[] = [];

  constructor(status: ProviderSyncStatus, automaticSyncEnabled = false) {
    this.#found = status;
    this.#dispatch({ type: 'observed', status, automaticSyncEnabled });
    const act = (kind: ProviderSyncActionKind) => () => this.#act(kind);
    const idle = createIdleProviderSync({ readiness: {} } as Parameters<typeof createIdleProviderSync>[0]);
    this.operations = {
      ...idle.operations,
      checkProviderSyncCloud: async () => {
        this.#observe();
        return { status: 'empty' };
      },
      syncProviderClouds: act('sync'),
      useProviderSyncCloud: act('useRemote'),
      replaceProviderSyncCloud: act('useLocal'),
      enableProviderSync: act('enable'),
      disableProviderSync: async () => void (await this.#act('disable')),
      rotateProviderSyncKey: act('rotate'),
      deleteProviderSyncCloudBackup: act('delete'),
      createNewProviderSyncBackup: act('create'),
      migrateProviderSyncBackup: act('migrate'),
      resumeProviderSyncRecovery: act('resume'),
      beginProviderSyncPairing: act('pair'),
      approveProviderSyncPairing: (code) => this.#act('pair', `approve ${code}`),
      // A look for the approval is no operation; what follows the approval is one.
      completeProviderSyncPairing: async (id) => {
        const { result = REFUSED, status } = await this.#answer(`poll ${id}`);
        if (status) {
          this.#dispatch({ type: 'actionStarted', kind: 'pair' });
          this.#finish('pair', { result, status });
        }
        return result;
      },
      cancelProviderSyncPairing: async (id) => void this.log.push(`cancel ${id}`),
    };
  }

  /** Ends what waits longest. */
  answer(step: Step): void {
    const [next] = this.#answers.splice(0, 1);
    if (!next) throw new Error('Nothing waits for an answer');
    next(step);
  }

  #answer(call: string): Promise<Step> {
    this.log.push(call);
    return new Promise((resolve) => this.#answers.push(resolve));
  }

  async #act(kind: ProviderSyncActionKind, call: string = kind): Promise<ProviderSyncResult> {
    this.#dispatch({ type: 'actionStarted', kind });
    return this.#finish(kind, await this.#answer(call));
  }

  #finish(
    kind: ProviderSyncActionKind,
    { result = REFUSED, status = this.#found }: Step,
  ): ProviderSyncResult {
    this.#found = status;
    this.#dispatch({ type: 'actionFinished', kind, result });
    this.#observe();
    return result;
  }

  #observe(): void {
    const { automaticSyncEnabled } = this.#state;
    this.#dispatch({ type: 'observed', status: this.#found, automaticSyncEnabled });
  }

  get #state(): ProviderSyncState {
    return this.published.get().providerSyncState ?? initialAppleProviderSyncState();
  }

  #dispatch(action: ProviderSyncStateAction): void {
    const providerSyncState = reduceAppleProviderSyncState(this.#state, action);
    this.published.set({ ...this.published.get(), providerSyncState });
  }
}

const REFUSED: ProviderSyncResult = { status: 'blocked', reason: 'unavailable' };
