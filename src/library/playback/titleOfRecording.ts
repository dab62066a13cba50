import { deviceFacts } from '../../native/deviceFacts';
import type { ShownWatchedItem } from '../collectionTypes';
import { readRecordingId } from './readRecordingId';

const formatStart = new Intl.DateTimeFormat(deviceFacts.locales()[0]?.languageTag, {
  weekday: 'short',
  day: 'numeric',
  month: 'short',
  hour: '2-digit',
  minute: '2-digit',
});

/** That of its programme; once the guide has forgotten it, its channel and when it was on. */
export function titleOfRecording({ id, name, program }: Pick<ShownWatchedItem, 'id' | 'name' | 'program'>) {
  const startMs = readRecordingId(id)?.startMs;
  return program?.title || (Number.isFinite(startMs) ? `${name} · ${formatStart.format(startMs)}` : name);
}
