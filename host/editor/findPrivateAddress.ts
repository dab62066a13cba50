import { isIPv4 } from 'node:net';
import { networkInterfaces } from 'node:os';
import { VIRTUAL_INTERFACE } from '../device/createNetworkState';

/** Only the home network leads to such an address. */
const PRIVATE = /^(10|192\.168|172\.(1[6-9]|2\d|3[01]))\./;

/** Where other devices at home find this one. With several networks, the person can choose, but no public address. */
export function findPrivateAddress(
  interfaces = networkInterfaces(),
  chosen = process.env.VELMORA_HOME_ADDRESS,
): string | null {
  if (chosen) {
    const isSafe = isIPv4(chosen) && (PRIVATE.test(chosen) || chosen.startsWith('127.'));
    return isSafe ? chosen : null;
  }
  for (const [name, addresses = []] of Object.entries(interfaces)) {
    if (VIRTUAL_INTERFACE.test(name)) continue;
    const home = addresses.find(
      ({ family, internal, address }) => family === 'IPv4' && !internal && PRIVATE.test(address),
    );
    if (home) return home.address;
  }
  return null;
}
