// The app without a screen: a page of the real host, in a process that may end at any moment.
import { installNativeModules } from '../../src/native/nativeModules';
import { enterApp } from './enterApp';
import type { Home } from './Possession';

export interface HouseholdData extends Pick<Home, 'provider' | 'offers' | 'channel'> {
  /** Where the host lets its page in. */
  address: string;
  hostProcess: number;
}

/** What the process tells its besieger on its own. "has" is a promise: it was stored. */
export interface Report {
  kind: 'wants' | 'has';
  possession: string;
  isShared: boolean;
  value: string[];
}

export type Answer = { answer: unknown } | { failure: string };

export type Steps = ReturnType<typeof import('./createSteps').createSteps>;

const { address, hostProcess, ...data } = JSON.parse(process.argv[2] ?? '') as HouseholdData;
// Before anything is waited for, or it would be missed.
process.on('disconnect', () => {
  // The besieger has gone, and nobody else ends it.
  process.kill(hostProcess);
  process.exit();
});
const { modules, request } = await enterApp(address, (reason) => {
  console.error(reason);
  process.exit();
});
installNativeModules({ ...modules, appLifecycle: { current: () => 'active', subscribe: () => () => {} } });
const { openIptvState } = await import('../openIptvState');
const { createProviderSyncWith } = await import('../../src/sync/controller/createProviderSync');
const { providerSyncPlatform } = await import('../../src/sync/cloud/googleDriveProviderSyncRuntime');
const { createSteps } = await import('./createSteps');

/** Ends when the message has left this process. */
const tell = (message: Answer | Report) =>
  new Promise<void>((resolve) => process.send?.(message, () => resolve()));

const state = await openIptvState({ createProviderSync: createProviderSyncWith(providerSyncPlatform) });
const steps = createSteps({ ...data, state, request, random: Math.random }, tell);
process.on('message', ({ step, args }: { step: keyof Steps; args: never[] }) => {
  const run = steps[step] as (...args: never[]) => Promise<unknown>;
  run(...args).then(
    (answer) => tell({ answer: answer ?? null }),
    (error) => tell({ failure: String(error) }),
  );
});
await tell({ answer: null });
