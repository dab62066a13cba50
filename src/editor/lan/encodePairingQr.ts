import { encode } from 'uqr';

const LONGEST_ADDRESS = 256;
const QUIET_ZONE = 4;
/** The next one holds more than the longest address. */
const LARGEST_VERSION = 12;

function isPrivateAddress(hostname: string): boolean {
  const parts = hostname.split('.').map((part) => (/^\d{1,3}$/.test(part) ? Number(part) : Number.NaN));
  if (parts.length !== 4 || !parts.every((part) => part <= 255)) return false;
  const [first, second = 0] = parts;
  return first === 10 || (first === 172 && second >= 16 && second <= 31) || (first === 192 && second === 168);
}

/** The modules of the code with the white margin that cameras need; true is dark. */
export function encodePairingQr(address: string): boolean[][] {
  if (!/^[\x21-\x7e]+$/.test(address) || address.length > LONGEST_ADDRESS) {
    throw new Error('QR URL must be ASCII and at most 256 bytes');
  }
  const url = URL.parse(address);
  if (!url) throw new Error('Invalid local URL');
  const { protocol, username, password, hostname } = url;
  if (protocol !== 'http:' || username || password || !isPrivateAddress(hostname)) {
    throw new Error('A private local HTTP URL is required');
  }
  // As bytes: the encoder would choose another mode for what it takes for digits.
  return encode([...new TextEncoder().encode(address)], {
    ecc: 'M',
    boostEcc: false,
    maxVersion: LARGEST_VERSION,
    border: QUIET_ZONE,
  }).data;
}
