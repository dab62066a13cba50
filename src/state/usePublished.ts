import { useSyncExternalStore } from 'react';
import type { PublishedValue } from '../core/publishedValue';

export function usePublished<T>({ subscribe, get }: PublishedValue<T>): T {
  return useSyncExternalStore(subscribe, get);
}
