import { createPublishedValue } from '../../core/publishedValue';

/** What has been read from this device. Sync must not take what is missing in memory for deleted. */
export interface LocalReadinessFlags {
  profiles: boolean;
  currentProvider: boolean;
  collections: boolean;
  customization: boolean;
  providerSettings: boolean;
  syncMetadata: boolean;
}

export class LocalReadiness {
  /** A new record with each call of `markReady`. */
  readonly published = createPublishedValue<LocalReadinessFlags>({
    profiles: false,
    currentProvider: false,
    collections: false,
    customization: false,
    providerSettings: false,
    syncMetadata: false,
  });

  readonly markReady = (...names: (keyof LocalReadinessFlags)[]): void => {
    const ready = Object.fromEntries(names.map((name) => [name, true]));
    this.published.set({ ...this.published.get(), ...ready });
  };
}
