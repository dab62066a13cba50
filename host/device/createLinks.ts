import type { Links } from '../../src/native/links';

/** Each link reaches the app once: a page that is there hears of it at once, the next page asks for it. */
export function createLinks(initial: string | null): { links: Links; openLink(link: string): void } {
  const listeners = new Set<(url: string) => void>();
  let waiting = initial;

  return {
    links: {
      async getInitialUrl() {
        const link = waiting;
        waiting = null;
        return link;
      },
      subscribe(run) {
        listeners.add(run);
        return () => listeners.delete(run);
      },
    },
    openLink(link) {
      if (listeners.size === 0) waiting = link;
      for (const run of listeners) run(link);
    },
  };
}
