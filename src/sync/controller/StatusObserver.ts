import { createPublishedValue } from '../../core/publishedValue';
import { untilAborted } from '../../core/timing/stopTogether';
import type { ProviderSyncPendingOperation } from '../../state/providerSync/ProviderSyncPendingOperation';
import type { ProviderSyncBlockedReason } from '../../state/providerSync/ProviderSyncResult';
import type { ProviderSyncStatus } from '../../state/providerSync/ProviderSyncState';
import type { ProviderSyncRuntime } from '../cloud/ProviderSyncRuntime';
import { getProviderSyncPendingOperation, hasProviderSyncConsent } from '../local/providerSyncRecords';
import type { ProviderSyncOperationContext } from '../operations/ProviderSyncOperationContext';
import { resumeProviderSyncPendingOperation } from '../operations/resumeProviderSyncPendingOperation';
import { inspectAppleProviderSyncState } from '../status/inspectProviderSyncState';
import { initialAppleProviderSyncState } from '../status/providerSyncStatus';
import {
  type ProviderSyncStateAction,
  reduceAppleProviderSyncState,
} from '../status/reduceProviderSyncState';
import type { SyncMode } from './SyncMode';
import type { SyncTurns } from './SyncTurns';

interface Services {
  turns: Pick<SyncTurns<unknown>, 'runAlone'>;
  mode: SyncMode;
  isLocalReady(): boolean;
  getConnectionState: ProviderSyncRuntime['getConnectionState'];
  createContext(ended: AbortSignal): Promise<ProviderSyncOperationContext>;
}

/** What a person has asked for once. With their consent it is finished when there is a way to the cloud again. */
const ASKED_FOR = new Set<ProviderSyncPendingOperation['operation']>(['create', 'rotation', 'upload']);

/** Knows how this device and the cloud stand to each other, and what the person has asked for last. */
export class StatusObserver {
  readonly published = createPublishedValue(initialAppleProviderSyncState());
  /** What kept the last look from finishing a change that was cut off. */
  obstacle: ProviderSyncBlockedReason | null = null;
  readonly #services: Services;
  #end = new AbortController();

  constructor(services: Services) {
    this.#services = services;
  }

  /** As last observed. */
  get status(): ProviderSyncStatus {
    return this.published.get().status;
  }

  dispatch(action: ProviderSyncStateAction): void {
    this.published.set(reduceAppleProviderSyncState(this.published.get(), action));
  }

  /** Those that were asked for by now wait for nothing, and find nothing new. */
  endLooks(): void {
    this.#end.abort();
    this.#end = new AbortController();
  }

  /** Looks at the cloud anew. */
  refresh(): Promise<ProviderSyncStatus> {
    const { turns, mode } = this.#services;
    const { signal } = this.#end;
    return turns.runAlone(async () => {
      const status = await this.#look(signal);
      const hasConsent = await hasProviderSyncConsent();
      this.dispatch({ type: 'observed', status, automaticSyncEnabled: hasConsent });
      mode.observe(status, hasConsent);
      return status;
    });
  }

  async #look(ended: AbortSignal): Promise<ProviderSyncStatus> {
    try {
      const status = await this.#inspect(ended);
      if (!ended.aborted) return status;
    } catch (error) {
      if (!ended.aborted) throw error;
    }
    return this.status;
  }

  async #inspect(ended: AbortSignal): Promise<ProviderSyncStatus> {
    const { getConnectionState, isLocalReady, createContext } = this.#services;
    this.obstacle = null;
    const connectionState = await untilAborted(ended, getConnectionState());
    const isConnected = connectionState === 'connected';
    if (isConnected && !isLocalReady()) return { kind: 'loading' };
    const context = await createContext(ended);
    if (isConnected) await this.#resumeByItself(context);
    const pendingOperation = await getProviderSyncPendingOperation();
    return inspectAppleProviderSyncState({ ...context, connectionState, pendingOperation });
  }

  /** Finishes what needs no decision of the person. */
  async #resumeByItself(context: ProviderSyncOperationContext): Promise<void> {
    const { mode } = this.#services;
    const record = await getProviderSyncPendingOperation();
    if (!record) return;
    const { operation, phase } = record;
    const isDecided =
      phase === 'activeConfirmed' ||
      operation === 'download' ||
      (operation === 'delete' && phase === 'deletionConfirmed') ||
      (ASKED_FOR.has(operation) && (await hasProviderSyncConsent()));
    if (!isDecided) return;
    const result = await resumeProviderSyncPendingOperation(context);
    if (result.status === 'blocked') {
      // Where another device has gone on, nothing is left to finish.
      this.obstacle = (await getProviderSyncPendingOperation()) ? result.reason : null;
      return;
    }
    if (result.status === 'deleted') await mode.endWithDeletion();
    else await mode.recordSuccess();
    // The other devices have to pair again, and somebody has to be told.
    if (result.status === 'rotated') this.dispatch({ type: 'actionFinished', kind: 'rotate', result });
    else this.dispatch({ type: 'clearLastAction' });
  }
}
