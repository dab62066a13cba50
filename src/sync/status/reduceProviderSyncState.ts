/*
 * Folds observations and the start and end of actions into the next sync state, without changing
 * the old one. An action runs from actionStarted to actionFinished, and the observation after it
 * decides whether its outcome is still worth showing.
 */
import type { ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import type {
  ProviderSyncActionKind,
  ProviderSyncState,
  ProviderSyncStatus,
} from '../../state/providerSync/ProviderSyncState';
import { reasonOfStatus } from './providerSyncStatus';

export type ProviderSyncStateAction =
  | { type: 'observed'; status: ProviderSyncStatus; automaticSyncEnabled: boolean }
  | { type: 'actionStarted'; kind: ProviderSyncActionKind }
  | { type: 'actionFinished'; kind: ProviderSyncActionKind; result: ProviderSyncResult }
  | { type: 'clearLastAction' };

export function reduceAppleProviderSyncState(
  state: ProviderSyncState,
  action: ProviderSyncStateAction,
): ProviderSyncState {
  switch (action.type) {
    case 'observed': {
      const { status, automaticSyncEnabled } = action;
      const result = state.lastAction?.result;
      // The status says it already.
      const isToldTwice = result?.status === 'blocked' && result.reason === reasonOfStatus(status);
      // An observation also ends whatever operation was marked as running. An outcome that was not
      // blocked, or was blocked for another reason than the status gives, is kept.
      return {
        status,
        automaticSyncEnabled,
        operationInProgress: null,
        lastAction: isToldTwice ? null : state.lastAction,
      };
    }
    case 'actionStarted':
      // The outcome of the action before is dropped, so it cannot be taken for that of the new
      // one.
      return { ...state, operationInProgress: action.kind, lastAction: null };
    case 'actionFinished':
      return {
        ...state,
        operationInProgress: null,
        lastAction: { kind: action.kind, result: action.result },
      };
    case 'clearLastAction':
      return { ...state, lastAction: null };
  }
}
