import type { ShownWatchedItem } from '../collectionTypes';
import type { LibraryChannel } from '../libraryTypes';
import { buildCatchupPlaybackStream } from './buildCatchupPlaybackStream';
import type { PlaybackStream } from './PlaybackStream';
import type { RecordingId } from './readRecordingId';
import { titleOfRecording } from './titleOfRecording';

type Recording = Pick<ShownWatchedItem, 'id' | 'name' | 'icon' | 'duration' | 'program'>;

/** Plays something recorded once more, also when its channel has gone or the guide has forgotten it. */
export function recordingToPlaybackStream(
  entry: Recording,
  { channelId, startMs }: RecordingId,
  catchupUrl: string,
  channel: LibraryChannel | null,
): PlaybackStream {
  const { id, icon, duration = 0, program } = entry;
  return buildCatchupPlaybackStream({
    channel: { ...entry, url: '', logo: icon, ...channel, id: channelId },
    program: {
      id: program?.id ?? id,
      channelId,
      title: titleOfRecording(entry),
      start: startMs,
      end: program?.end ?? startMs + duration,
    },
    catchupUrl,
  });
}
