/*
 * Seals text for the holder of one private key and opens it again. Sealing makes a fresh key pair
 * and hands out its public half, from which opening derives the same message key. Keys, nonces and
 * ciphertexts travel as base64, and nothing is kept between calls.
 */
import {
  createCipheriv,
  createDecipheriv,
  createPrivateKey,
  createPublicKey,
  diffieHellman,
  generateKeyPairSync,
  hkdfSync,
  type KeyObject,
  randomBytes,
} from 'node:crypto';
import type { VLPGoogleDrivePairingCrypto } from '../../src/native/googleDrivePairingCrypto';

const CIPHER = 'aes-256-gcm';
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** Keeps keys for pairing apart from all others that could be made of the same secret. */
const PURPOSE = 'velmora device pairing';

const fromBase64 = (text: string) => Buffer.from(text, 'base64');
const publicKeyFrom = (text: string) =>
  createPublicKey({ key: fromBase64(text), format: 'der', type: 'spki' });
const publicText = (key: KeyObject) => key.export({ format: 'der', type: 'spki' }).toString('base64');

/** The key of one message, from either side's private key. Both public keys are part of it. */
function messageKey(privateKey: KeyObject, publicKey: KeyObject, sender: string, recipient: string): Buffer {
  const secret = diffieHellman({ privateKey, publicKey });
  // The order of the two texts matters: both sides put the sender first, otherwise they would
  // derive different keys and opening would fail.
  return Buffer.from(hkdfSync('sha256', secret, `${sender} ${recipient}`, PURPOSE, KEY_BYTES));
}

/** X25519 with a key pair for each message, HKDF with SHA-256, AES-256 in GCM. */
export function createPairingCrypto(): VLPGoogleDrivePairingCrypto {
  return {
    async createKeyPair() {
      const { publicKey, privateKey } = generateKeyPairSync('x25519');
      return {
        publicKey: publicText(publicKey),
        privateKey: privateKey.export({ format: 'der', type: 'pkcs8' }).toString('base64'),
      };
    },

    async seal(recipientPublicKey, context, plaintext) {
      const own = generateKeyPairSync('x25519');
      const publicKey = publicText(own.publicKey);
      const recipient = publicKeyFrom(recipientPublicKey);
      // The recipient's key is exported anew instead of using the given text, so that both sides
      // derive from the same spelling of it.
      const key = messageKey(own.privateKey, recipient, publicKey, publicText(recipient));
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv(CIPHER, key, nonce).setAAD(Buffer.from(context));
      // The tag exists only after final(), so the order of these three is fixed. Five bytes of
      // text give 21 bytes here: five encrypted, then the 16 of the tag.
      const sealed = [cipher.update(plaintext, 'utf8'), cipher.final(), cipher.getAuthTag()];
      return {
        publicKey,
        nonce: nonce.toString('base64'),
        ciphertext: Buffer.concat(sealed).toString('base64'),
      };
    },

    async open(privateKey, senderPublicKey, context, nonce, ciphertext) {
      const own = createPrivateKey({ key: fromBase64(privateKey), format: 'der', type: 'pkcs8' });
      const sender = publicKeyFrom(senderPublicKey);
      const key = messageKey(own, sender, publicText(sender), publicText(createPublicKey(own)));
      const sealed = fromBase64(ciphertext);
      // With the length fixed, a shorter tag is refused, as when the whole ciphertext has fewer
      // than 16 bytes.
      const decipher = createDecipheriv(CIPHER, key, fromBase64(nonce), { authTagLength: TAG_BYTES });
      decipher.setAAD(Buffer.from(context)).setAuthTag(sealed.subarray(-TAG_BYTES));
      // final() throws when key, nonce, context or ciphertext don't match the tag, so text that
      // was not verified is never returned.
      return Buffer.concat([decipher.update(sealed.subarray(0, -TAG_BYTES)), decipher.final()]).toString();
    },
  };
}
