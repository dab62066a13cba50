import { parseLibraryKey } from '../../library/keys/libraryKey';
import type { LibraryChannel } from '../../library/libraryTypes';

/** A channel of the guide that may be the one of a channel in the list. */
export interface EpgCandidate {
  /** As it is stored. */
  key: string;
  /** As people know it: the provider's own id. */
  id: string;
  isCurrent: boolean;
  /** The channel of the category that has it already. */
  usedBy?: string;
}

const MOST = 8;

/** People see, and names are compared with, what lies inside a library key. */
export const getEpgChannelLabel = (key: string | undefined) =>
  (key && parseLibraryKey(key)?.itemId) || key || '';

const normalize = (text: string) => text.toLowerCase().replace(/[^a-z0-9]+/g, '');

type Wanted = Record<'tvgId' | 'name' | 'id', string>;

/** The surest sign first: the whole text, then a part of it. */
const SCORES: readonly [keyof Wanted, 'same' | 'part', number][] = [
  ['tvgId', 'same', 120],
  ['name', 'same', 100],
  ['id', 'same', 90],
  ['tvgId', 'part', 70],
  ['name', 'part', 60],
  ['id', 'part', 45],
];

function scoreOf(candidate: string, wanted: Wanted): number {
  if (!candidate) return 0;
  const found = SCORES.find(([field, how]) => {
    const text = wanted[field];
    if (!text) return false;
    return how === 'same' ? candidate === text : candidate.includes(text) || text.includes(candidate);
  });
  return found ? found[2] : 1;
}

interface Scored {
  key: string;
  score: number;
}

const order = (a: Scored, b: Scored) => b.score - a.score || a.key.localeCompare(b.key);

/** A guide can have 50,000 channels: sorting them all would hold up the menu. */
function findBest(guideKeys: readonly string[], wanted: Wanted): string[] {
  const best: Scored[] = [];
  for (const key of guideKeys) {
    const candidate = { key, score: scoreOf(normalize(getEpgChannelLabel(key)), wanted) };
    const last = best[MOST - 1];
    if (last && order(candidate, last) >= 0) continue;
    best.push(candidate);
    best.sort(order);
    best.length = Math.min(best.length, MOST);
  }
  return best.map(({ key }) => key);
}

/** The guide channels that are most like the channel, and the one that it has now. */
export function findEpgCandidates(
  channel: LibraryChannel,
  guideKeys: readonly string[],
  channelsOfCategory: readonly LibraryChannel[],
): EpgCandidate[] {
  const wanted: Wanted = {
    tvgId: normalize(getEpgChannelLabel(channel.tvgId)),
    name: normalize(channel.name),
    id: normalize(getEpgChannelLabel(channel.id)),
  };
  // The guide of another provider would be taken for the channel's own.
  const own = guideKeys.filter((key) => parseLibraryKey(key)?.providerId === channel.providerId);
  const best = findBest(own, wanted);
  const current = channel.epgChannelId;
  if (current && own.includes(current) && !best.includes(current)) best.unshift(current);
  const users = new Map(
    channelsOfCategory
      .filter(({ id, epgChannelId }) => id !== channel.id && epgChannelId)
      .map(({ epgChannelId, name }) => [epgChannelId, name]),
  );
  return best.map((key) => ({
    key,
    id: getEpgChannelLabel(key),
    isCurrent: key === current,
    usedBy: users.get(key),
  }));
}
