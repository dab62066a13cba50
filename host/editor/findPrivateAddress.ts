import { isIPv4 } from 'node:net';
import { type NetworkInterfaceInfo, networkInterfaces } from 'node:os';
import { VIRTUAL_INTERFACE } from '../device/createNetworkState';

/** Only the home network leads to such an address. */
const PRIVATE = /^(10|192\.168|172\.(1[6-9]|2\d|3[01]))\./;

/** How the hardware addresses of tunnels, and of networks within this computer, begin: no phone is there. */
const WITHOUT_NEIGHBOURS = /^(00:00:00:00:00:00|00:ff|0a:00:27|00:50:56:c0|00:15:5d|00:1c:42:00:00:0)/;

/** The likelier the home network, the lower. On Windows, the others often come first, and may be called "Ethernet 2". */
function distanceOf({ mac }: NetworkInterfaceInfo): number {
  if (WITHOUT_NEIGHBOURS.test(mac)) return 2;
  // An address that no maker has given: that of a tunnel or a bridge, or of a wireless card that hides its own.
  return Number.parseInt(mac, 16) & 2 ? 1 : 0;
}

/** Where other devices at home find this one. With several networks, the person can choose, but no public address. */
export function findPrivateAddress(
  interfaces = networkInterfaces(),
  chosen = process.env.VELMORA_HOME_ADDRESS,
): string | null {
  if (chosen) {
    const isSafe = isIPv4(chosen) && (PRIVATE.test(chosen) || chosen.startsWith('127.'));
    return isSafe ? chosen : null;
  }
  // A computer that is a virtual machine itself has no other than these.
  const [home] = Object.entries(interfaces)
    .filter(([name]) => !VIRTUAL_INTERFACE.test(name))
    .flatMap(([, addresses = []]) => addresses)
    .filter(({ family, internal, address }) => family === 'IPv4' && !internal && PRIVATE.test(address))
    .sort((one, other) => distanceOf(one) - distanceOf(other));
  return home?.address ?? null;
}
