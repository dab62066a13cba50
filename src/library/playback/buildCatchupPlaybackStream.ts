import { clock } from '../../native/clock';
import type { EpgProgram } from '../epgTypes';
import type { LibraryChannel } from '../libraryTypes';
import type { PlaybackStream } from './PlaybackStream';
import { streamIdentity } from './streamIdentity';

export interface CatchupRequest {
  channel: LibraryChannel;
  program: EpgProgram;
  catchupUrl: string;
  /** The time of the press. */
  nowMs?: number;
}

/** Plays the provider's recording of a past programme. */
export function buildCatchupPlaybackStream(request: CatchupRequest): PlaybackStream {
  const { channel, program, catchupUrl, nowMs = clock.now() } = request;
  // Each recording is an item of its own: the player keeps its session, and the lists their entries, by this.
  const id = `${channel.id}_catchup_${program.start}`;
  return {
    ...streamIdentity(channel),
    id,
    libraryKey: id,
    type: 'live',
    url: catchupUrl,
    icon: channel.logo,
    resumePosition: 0,
    catchup: {
      channelId: channel.id,
      programId: program.id,
      programTitle: program.title,
      startMs: program.start,
      endMs: program.end,
      durationMs: Math.max(0, program.end - program.start),
      liveUrl: channel.url,
      liveEdgeMs: nowMs,
    },
  };
}
