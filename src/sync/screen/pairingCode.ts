/** Of the code that one device shows and another one is told. */
export const PAIRING_CODE_LENGTH = 8;

export const sanitizeProviderSyncPairingInput = (text: string): string =>
  text.replace(/\D/g, '').slice(0, PAIRING_CODE_LENGTH);

/** "1234 5678" */
export const formatProviderSyncPairingInput = (text: string): string =>
  sanitizeProviderSyncPairingInput(text).replace(/^(\d{4})(?=\d)/, '$1 ');
