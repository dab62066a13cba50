import type { ShownWatchedItem } from '../collectionTypes';
import type { LibraryChannel } from '../libraryTypes';
import { buildCatchupPlaybackStream } from './buildCatchupPlaybackStream';
import type { PlaybackStream } from './PlaybackStream';
import { resolvePlaybackResumePosition } from './playbackCompletion';
import type { RecordingId } from './readRecordingId';
import { titleOfRecording } from './titleOfRecording';

type Recording = Pick<
  ShownWatchedItem,
  'id' | 'name' | 'icon' | 'position' | 'duration' | 'program' | 'directSource'
>;

/** The address of a channel's past programme, as its provider has it now. */
export type GetCatchupUrl = (channel: LibraryChannel, start: number, end: number) => string | null;

/** Goes on with something recorded, also when its channel has gone or the guide has forgotten it. */
export function recordingToPlaybackStream(
  entry: Recording,
  { channelId, startMs }: RecordingId,
  channel: LibraryChannel | null,
  getCatchupUrl?: GetCatchupUrl,
): PlaybackStream | null {
  const { id, icon, position = 0, duration = 0, program } = entry;
  const end = program?.end ?? startMs + duration;
  // Of no length, there is nothing to ask for.
  const present = channel && end > startMs ? getCatchupUrl?.(channel, startMs, end) : null;
  const catchupUrl = present || entry.directSource;
  if (!catchupUrl) return null;
  const stream = buildCatchupPlaybackStream({
    channel: { ...entry, url: '', logo: icon, ...channel, id: channelId },
    program: {
      id: program?.id ?? id,
      channelId,
      title: titleOfRecording(entry),
      start: startMs,
      end,
    },
    catchupUrl,
  });
  // Earlier versions took what had arrived for the length.
  return { ...stream, resumePosition: resolvePlaybackResumePosition(position, end - startMs) };
}
