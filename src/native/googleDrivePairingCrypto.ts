import { nativeModule } from './nativeModules';

/** A message that one device alone can open. All texts but the message itself are base64. */
export interface SealedMessage {
  /** Made for this message. */
  publicKey: string;
  nonce: string;
  ciphertext: string;
}

/** Hands a short secret to another device over a place that others can read. All devices agree on the method. */
export interface VLPGoogleDrivePairingCrypto {
  createKeyPair(): Promise<{ publicKey: string; privateKey: string }>;
  /** `context` is authenticated but not carried. */
  seal(recipientPublicKey: string, context: string, plaintext: string): Promise<SealedMessage>;
  /** Rejects whenever one of them does not belong to the others. */
  open(
    privateKey: string,
    senderPublicKey: string,
    context: string,
    nonce: string,
    ciphertext: string,
  ): Promise<string>;
}

export const googleDrivePairingCrypto = nativeModule('googleDrivePairingCrypto', () => null);
