import { nativeModule } from './nativeModules';
import { createWorkerCrypto } from './syncCrypto/createWorkerCrypto';
import { webCrypto } from './syncCrypto/webCrypto';

export interface EncryptedText {
  ciphertext: string;
  nonce: string;
  authenticationTag: string;
}

/** Keys are 256 bits as 64 hexadecimal digits. All devices that share a backup have the same cipher and digest. */
export interface ProviderSyncCrypto {
  /** `additionalData` is authenticated but not carried. */
  encrypt(message: { key: string; plaintext: string; additionalData: string }): Promise<EncryptedText>;
  /** Rejects whenever one of them does not belong to the others. */
  decrypt(message: { key: string; additionalData: string } & EncryptedText): Promise<string>;
  /** 64 hexadecimal digits in lower case. A text of megabytes may come in pieces. */
  digest(text: string | Iterable<string>): Promise<string>;
  randomBytes(count: number): Promise<number[]>;
}

export const providerSyncCrypto = nativeModule('providerSyncCrypto', () =>
  typeof Worker === 'function' ? createWorkerCrypto() : webCrypto,
);
