import type { ProviderSyncCrypto } from '../providerSyncCrypto';

const TAG_LENGTH = 16;
const NONCE_LENGTH = 12;
const { subtle } = globalThis.crypto;

const toBytes = (text: string) => new TextEncoder().encode(text);
const fromHex = (digits: string) =>
  Uint8Array.from({ length: digits.length / 2 }, (_, index) =>
    Number.parseInt(digits.slice(2 * index, 2 * index + 2), 16),
  );

function toBase64(bytes: Uint8Array): string {
  // One call takes only so many arguments.
  const STEP = 0x8000;
  let text = '';
  for (let start = 0; start < bytes.length; start += STEP) {
    text += String.fromCharCode(...bytes.subarray(start, start + STEP));
  }
  return btoa(text);
}

function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  const letters = atob(text);
  const bytes = new Uint8Array(letters.length);
  // `Uint8Array.from` takes twenty times as long.
  for (let at = 0; at < letters.length; at += 1) bytes[at] = letters.charCodeAt(at);
  return bytes;
}

const importKey = (digits: string, usage: 'encrypt' | 'decrypt') =>
  subtle.importKey('raw', fromHex(digits), 'AES-GCM', false, [usage]);

export const webCrypto: ProviderSyncCrypto = {
  async encrypt({ key, plaintext, additionalData }) {
    const iv = globalThis.crypto.getRandomValues(new Uint8Array(NONCE_LENGTH));
    const encrypted = new Uint8Array(
      await subtle.encrypt(
        { name: 'AES-GCM', iv, additionalData: toBytes(additionalData) },
        await importKey(key, 'encrypt'),
        toBytes(plaintext),
      ),
    );
    return {
      ciphertext: toBase64(encrypted.subarray(0, -TAG_LENGTH)),
      nonce: toBase64(iv),
      authenticationTag: toBase64(encrypted.subarray(-TAG_LENGTH)),
    };
  },
  async decrypt({ key, ciphertext, nonce, authenticationTag, additionalData }) {
    const content = fromBase64(ciphertext);
    const tag = fromBase64(authenticationTag);
    // A shorter tag would be taken for the end of the content.
    if (tag.length !== TAG_LENGTH) throw new Error('The message does not belong to its key');
    const encrypted = new Uint8Array(content.length + TAG_LENGTH);
    encrypted.set(content);
    encrypted.set(tag, content.length);
    const plaintext = await subtle.decrypt(
      { name: 'AES-GCM', iv: fromBase64(nonce), additionalData: toBytes(additionalData) },
      await importKey(key, 'decrypt'),
      encrypted,
    );
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(plaintext);
  },
  async digest(text) {
    const whole = typeof text === 'string' ? text : [...text].join('');
    const digest = new Uint8Array(await subtle.digest('SHA-256', toBytes(whole)));
    return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
  },
  randomBytes: async (count) => [...globalThis.crypto.getRandomValues(new Uint8Array(count))],
};
