import type { Off } from '../native/off';

/** A value that screens follow. Listeners are told after it has changed. */
export interface PublishedValue<T> {
  get(): T;
  set(value: T): void;
  subscribe(listener: () => void): Off;
}

export function createPublishedValue<T>(initial: T): PublishedValue<T> {
  const listeners = new Set<() => void>();
  let current = initial;
  return {
    get: () => current,
    set(value) {
      if (value === current) return;
      current = value;
      for (const listener of [...listeners]) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
  };
}
