/*
 * Chooses where focus goes when a screen opens, from an explicit wish, the TvFocusMemory and what
 * the screen shows. The channel, list and guide resolvers put their candidates in order of
 * precedence and let firstShown take the first one available, with the reason for the choice. The
 * resolver for a whole screen has no list of shown items and so does not check that its target
 * exists. The memory is only read here.
 */
import { normalizeKey } from './normalizeKey';
import type { TvFocusMemory } from './TvFocusMemory';
import {
  nameTvEpgCell,
  parseTvEpgFocusTarget,
  type TvEpgCell,
  type TvEpgFocusTarget,
} from './tvEpgFocusTarget';

type Key = string | null | undefined;

interface Found<Reason, Target> {
  target: Target | null;
  reason: Reason | 'firstVisible' | 'none';
}

/** The first candidate that the screen shows, else the first thing it shows. */
function firstShown<Reason extends string, Target>(
  candidates: readonly (readonly [Reason, Target | null | undefined])[],
  available: readonly string[],
  idOf: (target: Target) => string,
  fromId: (id: string) => Target,
): Found<Reason, Target> {
  const shown = new Set(available);
  // Order decides, and a candidate that is not shown is passed over rather than ending the search.
  for (const [reason, target] of candidates)
    if (target != null && shown.has(idOf(target))) return { target, reason };
  const [first] = available;
  return first === undefined
    ? { target: null, reason: 'none' }
    : { target: fromId(first), reason: 'firstVisible' };
}

const itself = (id: string) => id;

export function resolveTvChannelFocusTarget(options: {
  memory: TvFocusMemory;
  categoryId?: Key;
  explicitChannelId?: Key;
  availableChannelIds: readonly string[];
}) {
  const { memory, categoryId, explicitChannelId, availableChannelIds } = options;
  const category = normalizeKey(categoryId);
  // With c1, c2 and c3 shown, c9 played last and c2 last focused in the category, c9 is passed
  // over and c2 wins as lastFocusedInCategory. Without a category that candidate drops out.
  const { target, reason } = firstShown(
    [
      ['explicit', normalizeKey(explicitChannelId)],
      ['lastPlayed', memory.lastPlayedChannelId],
      ['lastFocusedInCategory', category && memory.lastFocusedChannelByCategory.get(category)],
    ],
    availableChannelIds,
    itself,
    itself,
  );
  // Scrolling is asked for with any target, the first visible one included.
  return { channelId: target, reason, shouldScrollToItem: target !== null };
}

export function resolveTvListFocusTarget(options: {
  memory: TvFocusMemory;
  screenId: string;
  explicitFocusTarget?: Key;
  availableFocusTargets: readonly string[];
}) {
  const { memory, screenId, explicitFocusTarget, availableFocusTargets } = options;
  const { target, reason } = firstShown(
    [
      ['explicit', normalizeKey(explicitFocusTarget)],
      ['remembered', memory.lastFocusedElementByScreen.get(screenId)],
    ],
    availableFocusTargets,
    itself,
    itself,
  );
  return { focusTarget: target, reason, shouldScrollToItem: target !== null };
}

/** Only the channel must be shown; the programme is handed back as it is. */
export function resolveTvEpgFocusTarget(options: {
  memory: TvFocusMemory;
  explicitFocusTarget?: Key;
  currentChannelId?: Key;
  availableChannelIds: readonly string[];
}) {
  const { memory, explicitFocusTarget, currentChannelId, availableChannelIds } = options;
  const channelCell = (channelId: string): TvEpgCell => ({ channelId, programId: null });
  const current = normalizeKey(currentChannelId);
  const { target, reason } = firstShown(
    [
      ['explicit', parseTvEpgFocusTarget(explicitFocusTarget)],
      ['remembered', rememberedEpgCell(memory)],
      ['currentChannel', current ? channelCell(current) : null],
    ],
    availableChannelIds,
    (cell) => cell.channelId,
    channelCell,
  );
  // The name is built anew from the chosen cell, so an explicit target given as a bare channel id
  // comes back with its tag.
  const focusTarget: TvEpgFocusTarget | null = target && nameTvEpgCell(target);
  return {
    channelId: target?.channelId ?? null,
    programId: target?.programId ?? null,
    focusTarget,
    reason,
    shouldScrollToItem: target !== null,
  };
}

/** The pair that was remembered says better than its name where the channel id ends. */
function rememberedEpgCell(memory: TvFocusMemory): TvEpgCell | null {
  // A cleared programme is undefined in the memory. The default makes it null, which nameTvEpgCell
  // needs to name the channel's own cell.
  const { lastFocusedEpgChannelId: channelId, lastFocusedEpgProgramId: programId = null } = memory;
  const name = memory.lastFocusedElementByScreen.get('epg');
  const pair = channelId ? { channelId, programId } : null;
  // For channel x:y and programme p the name is program:x:y:p, which parsing would split into
  // channel x and programme y:p. While the name matches the pair, the pair is used. A different
  // name was stored without the pair, by rememberTvFocusedElement for instance, and then the name
  // counts.
  return pair && (!name || name === nameTvEpgCell(pair)) ? pair : parseTvEpgFocusTarget(name);
}

export function resolveTvFocusTargetForScreen(options: {
  memory: TvFocusMemory;
  screenId: string;
  fallbackFocusTarget?: Key;
}) {
  const { memory, screenId, fallbackFocusTarget } = options;
  const remembered = memory.lastFocusedElementByScreen.get(screenId);
  const fallback = normalizeKey(fallbackFocusTarget);
  // What is remembered goes before the fallback, even if the screen no longer shows it.
  const reason = remembered ? 'remembered' : fallback ? 'fallback' : 'none';
  return { screenId, focusTarget: remembered ?? fallback ?? null, reason } as const;
}
