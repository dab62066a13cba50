// The app without its page, in a process that may end at any moment.
import { createHostModules } from '../../host/createHostModules';
import { createLinks } from '../../host/device/createLinks';
import { createNetworkState } from '../../host/device/createNetworkState';
import { installNativeModules } from '../../src/native/nativeModules';
import { androidTv } from '../androidTv';
import type { Home, Report } from './Possession';

export interface HouseholdData {
  dataDirectory: string;
  provider: Home['provider'];
  offer: Home['offer'];
}

const { dataDirectory, provider, offer } = JSON.parse(process.argv[2] ?? '') as HouseholdData;
const { close: _, ...modules } = createHostModules({ dataDirectory });
installNativeModules({
  ...modules,
  appLifecycle: { current: () => 'active', subscribe: () => () => {} },
  deviceFacts: androidTv(),
  links: createLinks(null).links,
  networkState: createNetworkState(),
});
const { openIptvState } = await import('../openIptvState');
const { possessions } = await import('./possessions');

const home: Home = { state: await openIptvState(), provider, offer, random: Math.random };
/** Ends when the report has left this process. */
const tell = (report: Report) => new Promise<void>((resolve) => process.send?.(report, () => resolve()));
for (const [name, possession] of Object.entries(possessions)) {
  await tell({ name, kind: 'found', value: await possession.read(home) });
}
process.on('disconnect', () => process.exit());

/** All at once, each as fast as the app answers. */
for (const [name, possession] of Object.entries(possessions)) void keepChanging(name, possession);

async function keepChanging(name: string, { read, change }: (typeof possessions)[string]): Promise<void> {
  for (;;) {
    await change(home, (value) => tell({ name, kind: 'wants', value })).catch(() => {});
    await tell({ name, kind: 'has', value: await read(home) });
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
}
