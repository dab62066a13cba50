import type { ProviderSyncBlockedReason } from '../../../state/providerSync/ProviderSyncResult';

export class PairingError extends Error {
  override readonly name = 'PairingError';

  constructor(readonly reason: ProviderSyncBlockedReason) {
    super('Provider sync pairing blocked');
  }
}

export const pairingFailed = () => new PairingError('pairingFailed');
