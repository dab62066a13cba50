import { useSyncExternalStore } from 'react';
import type { PublishedValue } from './publishedValue';

export function usePublished<T>({ subscribe, get }: PublishedValue<T>): T {
  return useSyncExternalStore(subscribe, get);
}
