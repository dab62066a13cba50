import type { IncomingMessage } from 'node:http';
import type { ProviderProfile } from '../../src/core/providerProfile';
import type { IptvState } from '../../src/state/createIptvState';

export interface Home {
  state: IptvState;
  provider: ProviderProfile;
  /** What the provider has now, and what it had before: channels, movies, series. */
  offers: readonly (readonly number[])[];
  /** Address of a channel. */
  channel: string;
  /** What the host sends to the page's players. */
  request(path: string): Promise<IncomingMessage>;
  /** Between 0 and 1, another one each time. */
  random(): number;
}

/**
 * Something that people have in the app, and that no end of it may take away. Its value is a list, in which each place
 * stands for itself.
 */
export interface Possession {
  /** The other devices of a household have the same. */
  isShared?: boolean;
  read(home: Home): Promise<string[]>;
  /** What the app may make of it at any time, without being asked. */
  mayBecome?(home: Home): string[][];
  /**
   * Changes it and ends when the app says that it is done. After an end on the way, old and new are both right, so the
   * besieger has to know of it before.
   */
  change(home: Home, announce: (next: string[]) => Promise<void>): Promise<void>;
}
