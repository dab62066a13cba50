import { cryptoService } from '../../native/crypto';
import { isFourDigitPin } from './pinRules';

const FORMAT = 'sha256:v1';
const SALT_BYTES = 16;

async function hashWithSalt(pin: string, salt: string): Promise<string> {
  return `${FORMAT}:${salt}:${await cryptoService.sha256Hex(`${salt}:${pin}`)}`;
}

export async function hashPinCode(pin: string): Promise<string> {
  if (!isFourDigitPin(pin)) throw new Error('Invalid PIN format');
  const salt = Array.from(cryptoService.randomBytes(SALT_BYTES), (byte) =>
    byte.toString(16).padStart(2, '0'),
  );
  return hashWithSalt(pin, salt.join(''));
}

/** Also knows the bcrypt hashes of earlier versions. */
export async function verifyPinCode(pin: string, storedHash: string | null): Promise<boolean> {
  if (!storedHash || !isFourDigitPin(pin)) return false;
  if (!storedHash.startsWith(`${FORMAT}:`)) return cryptoService.bcryptCompare(pin, storedHash);
  const [, , salt, digest] = storedHash.split(':');
  return Boolean(salt && digest) && (await hashWithSalt(pin, salt!)) === storedHash;
}
