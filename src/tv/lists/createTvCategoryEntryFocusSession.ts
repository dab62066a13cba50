export interface TvCategoryEntryFocusSession {
  /** Gives a new generation each time the rail becomes active. */
  updateNavigation(active: boolean): number | null;
  /** True once for each generation, and only until a row has focus. */
  request(generation: number): boolean;
  /** A row has focus, whichever it is. */
  accept(): void;
  isPending(generation: number): boolean;
}

/** Lets a rail move the focus once each time it opens, and never once the user has moved it. */
export function createTvCategoryEntryFocusSession(): TvCategoryEntryFocusSession {
  let active = false;
  let generation = 0;
  let state: 'idle' | 'requested' | 'accepted' = 'idle';
  const isCurrent = (asked: number) => active && asked === generation;
  return {
    updateNavigation(isActive) {
      if (isActive === active) return null;
      active = isActive;
      if (!active) return null;
      state = 'idle';
      generation += 1;
      return generation;
    },
    request(asked) {
      if (!isCurrent(asked) || state !== 'idle') return false;
      state = 'requested';
      return true;
    },
    accept() {
      if (active) state = 'accepted';
    },
    isPending: (asked) => isCurrent(asked) && state === 'requested',
  };
}
