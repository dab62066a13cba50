import type { PublishedValue } from '../src/core/publishedValue';
import { createIptvState, type IptvState } from '../src/state/createIptvState';
import { createIdleProviderSync } from '../src/state/providerSync/createIdleProviderSync';

let stop: (() => void) | undefined;

/** Ends the state that was opened last: the next one finds what it has stored. */
export function closeIptvState(): void {
  stop?.();
  stop = undefined;
}

/** The app's state as it starts over what is stored on the device. */
export function startIptvState({
  isTV = true,
  areSettingsRead = true,
  createProviderSync = createIdleProviderSync,
  tellOfExpiredLink = (_name: string): void => {},
} = {}): IptvState {
  closeIptvState();
  const state = createIptvState({
    isTV,
    settings: {
      providerUserAgent: '',
      globalAdditionalEpgUrls: [],
      areRead: areSettingsRead,
      applySyncedProviderUserAgent() {},
      applySyncedGlobalAdditionalEpgUrls() {},
    },
    createProviderSync,
    tellOfExpiredLink,
  });
  stop = state.start();
  return state;
}

/** The state once it has read what is stored. */
export async function openIptvState(options?: Parameters<typeof startIptvState>[0]): Promise<IptvState> {
  const state = startIptvState(options);
  await until(state.isInitializing, (isInitializing) => !isInitializing);
  return state;
}

export function until<T>(value: PublishedValue<T>, isReached: (value: T) => boolean): Promise<T> {
  return new Promise((resolve) => {
    const look = () => {
      if (!isReached(value.get())) return;
      off();
      resolve(value.get());
    };
    const off = value.subscribe(look);
    look();
  });
}
