import bcrypt from 'bcryptjs';
import { nativeModule } from './nativeModules';

export interface CryptoService {
  randomBytes(count: number): Uint8Array;
  randomUUID(): string;
  /** Digest of the UTF-8 bytes in lower-case hexadecimal digits. */
  sha256Hex(text: string): Promise<string>;
  /** A malformed hash gives false. */
  bcryptCompare(text: string, hash: string): Promise<boolean>;
  setBcryptRandomFallback(fill: (count: number) => number[]): void;
}

const webCrypto: CryptoService = {
  randomBytes(count) {
    const bytes = new Uint8Array(count);
    // The browser refuses to fill more than 65,536 bytes in one call.
    for (let start = 0; start < count; start += 65_536) {
      globalThis.crypto.getRandomValues(bytes.subarray(start, start + 65_536));
    }
    return bytes;
  },
  randomUUID: () => globalThis.crypto.randomUUID(),
  async sha256Hex(text) {
    const digest = await globalThis.crypto.subtle.digest('SHA-256', new TextEncoder().encode(text));
    return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
  },
  bcryptCompare: (text, hash) => bcrypt.compare(text, hash).catch(() => false),
  setBcryptRandomFallback: (fill) => bcrypt.setRandomFallback(fill),
};

export const cryptoService = nativeModule('crypto', () => webCrypto);
