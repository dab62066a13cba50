import type { MediaFailure } from '../mediaRelay';

export const DECODER_FAILED = 'Decoder init failed';
export const BROKEN_OFF = 'The stream has broken off';
const NOTHING_PLAYABLE = 'no audio or video';
const UNREACHABLE = 'The server does not answer';
const LATE = 'The server does not answer in time';
const ENCRYPTED = 'The stream is encrypted';
const NOTICE = 'The provider sends a notice in place of the stream';

/** The app decides by these words what to try next, and takes every number for the status. */
export function failureMessage(failure: Partial<MediaFailure> | null, otherwise = UNREACHABLE): string {
  if (failure?.code === 'refused') return `HTTP ${failure.status}`;
  if (failure?.code === 'noMedia') return NOTHING_PLAYABLE;
  if (failure?.code === 'encrypted') return ENCRYPTED;
  if (failure?.code === 'notice') return NOTICE;
  if (failure?.code === 'late') return LATE;
  return failure?.code === 'unreachable' || failure?.code === 'away' ? UNREACHABLE : otherwise;
}
