import { parseWebAddress } from '../http/requestStep';

/** An address as a playlist or manifest has it; null for what leads nowhere on the web. */
export function readWebAddress(address: string, base?: URL): URL | null {
  try {
    return parseWebAddress(address.trim(), base);
  } catch {
    return null;
  }
}
