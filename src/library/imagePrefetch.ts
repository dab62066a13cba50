import { prefetchImage as prefetchNatively } from '../native/prefetchImage';

type Prefetch = (url: string) => Promise<unknown>;

const MAX_REMEMBERED = 500;
const MAX_PER_CALL = 20;

/** In the order in which they were asked for. */
const remembered = new Set<string>();
let prefetchForTests: Prefetch | undefined;

/** Asks for the picture once, whatever becomes of it. */
export function prefetchImage(url: string | null | undefined): void {
  if (!url || remembered.has(url)) return;
  if (remembered.size >= MAX_REMEMBERED) {
    const [oldest] = remembered;
    remembered.delete(oldest!);
  }
  remembered.add(url);
  // Inside a promise, so that what throws at once is a failure like any other.
  Promise.resolve(url)
    .then(prefetchForTests ?? prefetchNatively)
    .catch(() => {});
}

export function prefetchImages(urls: readonly (string | null | undefined)[]): void {
  const unknown = urls.filter((url) => url && !remembered.has(url));
  unknown.slice(0, MAX_PER_CALL).forEach(prefetchImage);
}

export function prefetchChannelImages(
  items: readonly { stream_icon?: string; cover?: string; icon?: string }[],
): void {
  prefetchImages(items.map((item) => item.stream_icon || item.cover || item.icon));
}

export function clearPrefetchCache(): void {
  remembered.clear();
}

export function getPrefetchCacheSize(): number {
  return remembered.size;
}

export function setNativePrefetchForTests(prefetch?: Prefetch): void {
  prefetchForTests = prefetch;
}
