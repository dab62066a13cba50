import { useEffect, useMemo, useState } from 'react';
import type { RecentlyWatchedItem, ShownWatchedItem } from '../library/collectionTypes';
import { getEpgProgramsForChannel } from '../library/epgLookup/epgLookupKeys';
import type { EpgProgram } from '../library/epgTypes';
import type { LibraryKey } from '../library/libraryTypes';
import { readRecordingId } from '../library/playback/readRecordingId';
import type { IptvState } from './createIptvState';

type Sources = Pick<IptvState, 'access' | 'loadTopShelfEpgWindow'>;

/** What the stored guide knows of a recording; nothing of any other entry. */
export async function findRecordedProgram(
  { id, providerId }: RecentlyWatchedItem,
  { access, loadTopShelfEpgWindow }: Sources,
): Promise<EpgProgram | undefined> {
  const startMs = readRecordingId(id)?.startMs ?? Number.NaN;
  const channel = Number.isFinite(startMs) ? await access.getChannelById(id, providerId) : null;
  if (!channel) return undefined;
  const guide = await loadTopShelfEpgWindow([channel], startMs, startMs + 1);
  return getEpgProgramsForChannel(guide, channel).find(({ start, end }) => start <= startMs && startMs < end);
}

/** The watched entries, and with each recording its programme. `guides` changes with what is stored of them. */
export function useRecordedPrograms(
  entries: readonly RecentlyWatchedItem[],
  sources: Sources,
  guides: unknown,
): ShownWatchedItem[] {
  const [programs, setPrograms] = useState<ReadonlyMap<LibraryKey, EpgProgram>>(new Map());
  const recordings = entries.filter(({ id }) => readRecordingId(id));
  const signature = recordings.map(({ id }) => id).join('\n');
  // biome-ignore lint/correctness/useExhaustiveDependencies: the signature stands for the recordings
  useEffect(() => {
    if (!signature) return;
    let isCurrent = true;
    const find = async (entry: RecentlyWatchedItem) => {
      const program = await findRecordedProgram(entry, sources).catch(() => undefined);
      return program ? [[entry.id, program] as const] : [];
    };
    void Promise.all(recordings.map(find)).then((found) => {
      // What the guide has forgotten since is still known.
      if (isCurrent) setPrograms((known) => new Map([...known, ...found.flat()]));
    });
    return () => {
      isCurrent = false;
    };
  }, [signature, sources, guides]);
  return useMemo(
    () =>
      entries.map((entry) => {
        const program = programs.get(entry.id);
        return program ? { ...entry, program } : entry;
      }),
    [entries, programs],
  );
}
