import type { EpgProgram, EpgRecord } from '../epgTypes';
import { parseLibraryKey } from '../keys/libraryKey';
import { decodeXmlReferences } from './decodeXmlReferences';

/** The fields by which a channel's programmes are found, the most exact one first. */
const LOOKUP_FIELDS = ['epgChannelId', 'tvgId', 'streamId', 'providerItemId', 'libraryKey', 'id'] as const;

export type EpgLookupChannel = { [field in (typeof LOOKUP_FIELDS)[number]]?: string | number | null };

const NO_PROGRAMS: EpgProgram[] = [];

function collectLookupKeys(channel: EpgLookupChannel, keys: Set<string>): void {
  for (const field of LOOKUP_FIELDS) {
    const value = channel[field];
    if (typeof value === 'number') {
      if (Number.isFinite(value)) keys.add(String(value));
      continue;
    }
    // Guides know the provider's own id, which may lie inside one or more library keys.
    for (let key = value?.trim(); key; key = parseLibraryKey(key)?.itemId.trim()) {
      keys.add(key);
      // Playlists that were made from a guide write "&amp;" as the guide does.
      keys.add(decodeXmlReferences(key));
    }
  }
}

/** The keys under which the guide may hold the channel's programmes, in the order to try them. */
export function getEpgLookupKeysForChannel(channel: EpgLookupChannel): string[] {
  const keys = new Set<string>();
  collectLookupKeys(channel, keys);
  return [...keys];
}

export function getRelevantEpgKeysForChannels(channels: Iterable<EpgLookupChannel>): Set<string> {
  const keys = new Set<string>();
  for (const channel of channels) collectLookupKeys(channel, keys);
  return keys;
}

export function getEpgKeyForChannel(channel: EpgLookupChannel): string {
  return getEpgLookupKeysForChannel(channel)[0] ?? String(channel.id);
}

/** The record's own list, or an empty one. */
export function getEpgProgramsForChannel(record: EpgRecord, channel: EpgLookupChannel): EpgProgram[] {
  for (const key of getEpgLookupKeysForChannel(channel)) {
    const programs = record[key];
    // A record that came from JSON has inherited members such as "constructor".
    if (Array.isArray(programs) && programs.length > 0) return programs;
  }
  return NO_PROGRAMS;
}
