import { networkInterfaces } from 'node:os';
import type { NetworkReport, NetworkState } from '../../src/native/networkState';

// Node.js tells nothing by itself; reading the addresses costs some microseconds.
const LOOK_AGAIN_MS = 2_000;

// Bridges of containers and virtual machines have an address without any network behind them.
export const VIRTUAL_INTERFACE = /^(docker|br-|veth|virbr|vmnet|vboxnet|vEthernet)/;

/** Reports a first state, then one for each change, to each listener. */
export function createNetworkState(read: () => NetworkReport = readNetwork): NetworkState {
  return {
    subscribe(run) {
      let last = '';
      const look = () => {
        const report = read();
        const text = JSON.stringify(report);
        if (text === last) return;
        last = text;
        run(report);
      };
      const first = setImmediate(look);
      const timer = setInterval(look, LOOK_AGAIN_MS);
      return () => {
        clearImmediate(first);
        clearInterval(timer);
      };
    },
  };
}

function readNetwork(): NetworkReport {
  for (const [name, addresses = []] of Object.entries(networkInterfaces())) {
    if (VIRTUAL_INTERFACE.test(name)) continue;
    // An address that begins with "fe80" is there without any network.
    const reachable = addresses.filter(({ internal, address }) => !internal && !address.startsWith('fe80'));
    const best = reachable.find(({ family }) => family === 'IPv4') ?? reachable[0];
    if (!best) continue;
    const type = /^(wl|wi-?fi|airport)/i.test(name) ? 'wifi' : 'ethernet';
    return { type, isConnected: true, ipAddress: best.address };
  }
  return { type: 'none', isConnected: false, ipAddress: null };
}
