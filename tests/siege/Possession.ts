import type { ProviderProfile } from '../../src/core/providerProfile';
import type { IptvState } from '../../src/state/createIptvState';

export interface Home {
  state: IptvState;
  provider: ProviderProfile;
  /** Titles that the provider has now: channels, movies, series. */
  offer: readonly number[];
  /** Between 0 and 1, another one each time. */
  random(): number;
}

/**
 * Something that people have in the app, and that no end of it may take away. Its value is a list, in which each place
 * stands for itself.
 */
export interface Possession {
  read(home: Home): Promise<string[]>;
  /**
   * Changes it and ends when the app says that it is done. After an end on the way, old and new are both right, so the
   * besieger has to know of it before.
   */
  change(home: Home, announce: (next: string[]) => Promise<void>): Promise<void>;
}

/** What the process of the app tells its besieger. */
export interface Report {
  name: string;
  /** "has" is a promise: it was stored. */
  kind: 'found' | 'wants' | 'has';
  value: string[];
}
