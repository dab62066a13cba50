/** Where TV focus was. Ids and keys are trimmed and never empty; what holds nothing is absent. */
export interface TvFocusMemory {
  /** View tag of the browse element that last took focus; the mini player gives focus back to it. */
  lastBrowseNativeFocusTarget?: number;
  lastFocusedChannelByCategory: Map<string, string>;
  lastFocusedElementByScreen: Map<string, string>;
  lastFocusedCategoryId?: string;
  lastOpenedCategoryId?: string;
  lastPlayedChannelId?: string;
  lastFocusedEpgChannelId?: string;
  /** Absent when the channel's own cell had focus. */
  lastFocusedEpgProgramId?: string;
  /** Focused once, when the screen that owns the key is shown again. */
  restoreFocusTarget?: string;
  fallbackFocusTarget?: string;
}

export function createTvFocusMemory(): TvFocusMemory {
  return { lastFocusedChannelByCategory: new Map(), lastFocusedElementByScreen: new Map() };
}

const processMemory = createTvFocusMemory();
let sessions = 0;

export function getTvFocusMemory(): TvFocusMemory {
  return processMemory;
}

/** Clears the record in place: screens hold references to it. */
export function resetTvFocusMemory(memory: TvFocusMemory = processMemory): void {
  for (const field of Object.keys(memory)) delete memory[field as keyof TvFocusMemory];
  Object.assign(memory, createTvFocusMemory());
}

/** Gives the token that ends the session. */
export function beginTvFocusSession(memory: TvFocusMemory = processMemory): number {
  sessions += 1;
  resetTvFocusMemory(memory);
  return sessions;
}

/** An older token changes nothing: the state root may have mounted anew before the old one went. */
export function endTvFocusSession(token: number, memory: TvFocusMemory = processMemory): void {
  if (token !== sessions) return;
  resetTvFocusMemory(memory);
  sessions = 0;
}
