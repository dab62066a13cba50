/*
 * Records in the caller's TvFocusMemory what had focus, was opened or was played, so that the
 * resolvers can later choose where focus returns. Keys go through normalizeKey first, and a
 * missing main key leaves the memory as it was. Only the optional texts that go through setOrClear
 * are deleted when nothing is given for them.
 */
import { normalizeKey } from './normalizeKey';
import type { TvFocusMemory } from './TvFocusMemory';
import { nameTvEpgCell } from './tvEpgFocusTarget';

type Key = string | null | undefined;

export function rememberTvBrowseNativeFocusTarget(memory: TvFocusMemory, tag: unknown): void {
  // Zero, negative numbers, fractions and non-numbers leave the earlier tag in place.
  if (Number.isInteger(tag) && (tag as number) > 0) memory.lastBrowseNativeFocusTarget = tag as number;
}

export function rememberTvFocusedCategory(memory: TvFocusMemory, categoryId: Key): void {
  const category = normalizeKey(categoryId);
  if (!category) return;
  memory.lastFocusedCategoryId = category;
  memory.lastOpenedCategoryId = category;
}

export function rememberTvFocusedChannel(memory: TvFocusMemory, categoryId: Key, channelId: Key): void {
  const category = normalizeKey(categoryId);
  const channel = normalizeKey(channelId);
  if (!category || !channel) return;
  memory.lastFocusedChannelByCategory.set(category, channel);
  memory.lastFocusedCategoryId = category;
}

export function rememberTvPlayedChannel(memory: TvFocusMemory, channelId: Key, categoryId?: Key): void {
  const channel = normalizeKey(channelId);
  if (!channel) return;
  memory.lastPlayedChannelId = channel;
  // Both calls check the category themselves, so playing without one changes the played channel
  // only.
  rememberTvFocusedCategory(memory, categoryId);
  rememberTvFocusedChannel(memory, categoryId, channel);
}

export function rememberTvFocusedElement(memory: TvFocusMemory, screenId: Key, elementKey: Key): void {
  const screen = normalizeKey(screenId);
  const element = normalizeKey(elementKey);
  if (screen && element) memory.lastFocusedElementByScreen.set(screen, element);
}

export function rememberTvFocusedEpg(memory: TvFocusMemory, channelId: Key, programId?: Key): void {
  const channel = normalizeKey(channelId);
  if (!channel) return;
  const program = normalizeKey(programId);
  memory.lastFocusedEpgChannelId = channel;
  // Without a programme the old one must go, or it would be paired with the new channel.
  setOrClear(memory, 'lastFocusedEpgProgramId', program);
  const name = nameTvEpgCell({ channelId: channel, programId: program ?? null });
  // The same cell is kept twice, as a pair and as a name; rememberedEpgCell compares the two to
  // see whether the pair still holds.
  memory.lastFocusedElementByScreen.set('epg', name);
}

/** A call without a fallback forgets the earlier one; a call with nothing forgets both. */
export function rememberTvRestoreFocusTarget(
  memory: TvFocusMemory,
  restoreKey?: Key,
  fallbackKey?: Key,
): void {
  setOrClear(memory, 'restoreFocusTarget', normalizeKey(restoreKey));
  setOrClear(memory, 'fallbackFocusTarget', normalizeKey(fallbackKey));
}

type TextField = 'lastFocusedEpgProgramId' | 'restoreFocusTarget' | 'fallbackFocusTarget';

function setOrClear(memory: TvFocusMemory, field: TextField, value: string | undefined): void {
  if (value) memory[field] = value;
  else delete memory[field];
}
