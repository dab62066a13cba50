import type { EpgProgram, EpgRecord } from '../epgTypes';
import { buildLibraryKey, parseLibraryKey } from '../keys/libraryKey';
import type { LibraryScope } from '../libraryTypes';
import { profilesInScope } from './libraryScope';
import { normalizeEpgProgramsForDisplay } from './normalizeEpgProgramsForDisplay';

function ownChannelKey(profileId: string, channelKey: string): string {
  const parts = parseLibraryKey(channelKey);
  if (parts?.providerId === profileId) return channelKey;
  return buildLibraryKey(profileId, 'live', parts?.itemId ?? channelKey);
}

function mergePrograms(earlier: EpgProgram[], later: EpgProgram[]): EpgProgram[] {
  const merged = new Map<string, EpgProgram>();
  for (const program of [...earlier, ...later]) {
    merged.set(`${program.id}\0${program.start}\0${program.end}`, program);
  }
  return [...merged.values()].sort((a, b) => a.start - b.start);
}

/** The guides of the scope's profiles as one. It shares lists with the input: read it only. */
export function mergeProfileEpgForScope({
  profiles,
  epgByProfile,
  scope,
}: {
  profiles: readonly { id: string }[];
  epgByProfile: ReadonlyMap<string, EpgRecord>;
  scope: LibraryScope;
}): EpgRecord {
  const merged: EpgRecord = Object.create(null);
  for (const { id } of profilesInScope(profiles, scope)) {
    for (const [channelKey, programs] of Object.entries(epgByProfile.get(id) ?? {})) {
      const key = ownChannelKey(id, channelKey);
      const repaired = normalizeEpgProgramsForDisplay(programs);
      const present = merged[key];
      if (!present?.length) merged[key] = repaired;
      else if (repaired.length > 0 && repaired !== present) merged[key] = mergePrograms(present, repaired);
    }
  }
  return merged;
}
