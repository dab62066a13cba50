import type { TranslationKey } from '../core/i18n/resources';
import type { ShownWatchedItem } from '../library/collectionTypes';
import { readRecordingId } from '../library/playback/readRecordingId';
import { titleOfRecording } from '../library/playback/titleOfRecording';

const isRecording = ({ type, id }: ShownWatchedItem) => type === 'live' && readRecordingId(id) !== null;

/** Many providers call an episode "Episode 5" and nothing else: its series goes before it. */
export function titleOfEntry(entry: ShownWatchedItem): string {
  if (isRecording(entry)) return titleOfRecording(entry);
  const { name, episodeName } = entry;
  if (!episodeName) return name;
  return episodeName.includes(name) ? episodeName : `${name}: ${episodeName}`;
}

/** What kind of thing was watched. */
export const kindOfEntry = (entry: ShownWatchedItem): TranslationKey =>
  isRecording(entry) ? 'player.catchup' : entry.type;
