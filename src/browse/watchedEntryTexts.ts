import type { TranslationKey } from '../core/i18n/resources';
import type { ShownWatchedItem } from '../library/collectionTypes';
import { readRecordingId } from '../library/playback/readRecordingId';
import { titleOfRecording } from '../library/playback/titleOfRecording';

const isRecording = ({ type, id }: ShownWatchedItem) => type === 'live' && readRecordingId(id) !== null;

export const titleOfEntry = (entry: ShownWatchedItem): string =>
  isRecording(entry) ? titleOfRecording(entry) : entry.episodeName || entry.name;

/** What kind of thing was watched. */
export const kindOfEntry = (entry: ShownWatchedItem): TranslationKey =>
  isRecording(entry) ? 'player.catchup' : entry.type;
