import type { ShownWatchedItem } from '../collectionTypes';
import type { LibraryChannel } from '../libraryTypes';
import { buildCatchupPlaybackStream } from './buildCatchupPlaybackStream';
import type { PlaybackStream } from './PlaybackStream';
import { resolvePlaybackResumePosition } from './playbackCompletion';
import type { RecordingId } from './readRecordingId';
import { titleOfRecording } from './titleOfRecording';

type Recording = Pick<ShownWatchedItem, 'id' | 'name' | 'icon' | 'position' | 'duration' | 'program'>;

/** Goes on with something recorded, also when its channel has gone or the guide has forgotten it. */
export function recordingToPlaybackStream(
  entry: Recording,
  { channelId, startMs }: RecordingId,
  catchupUrl: string,
  channel: LibraryChannel | null,
): PlaybackStream {
  const { id, icon, position = 0, duration = 0, program } = entry;
  const stream = buildCatchupPlaybackStream({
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
  return { ...stream, resumePosition: resolvePlaybackResumePosition(position, duration) };
}
