import { normalizeKey } from './normalizeKey';

/** Names a cell of the guide: "channel:CHANNEL" or "program:CHANNEL:PROGRAMME". */
export type TvEpgFocusTarget = `channel:${string}` | `program:${string}`;

export interface TvEpgCell {
  channelId: string;
  /** Null for the channel's own cell. */
  programId: string | null;
}

export const createTvEpgChannelFocusTarget = (channelId: string): TvEpgFocusTarget => `channel:${channelId}`;

export const createTvEpgProgramFocusTarget = (channelId: string, programId: string): TvEpgFocusTarget =>
  `program:${channelId}:${programId}`;

export const nameTvEpgCell = ({ channelId, programId }: TvEpgCell): TvEpgFocusTarget =>
  programId === null
    ? createTvEpgChannelFocusTarget(channelId)
    : createTvEpgProgramFocusTarget(channelId, programId);

const TAGGED = /^(?:epg-)?(channel|program):(.+)$/s;
// Both halves of a programme's name hold colons. A channel id is a library key, whose three parts hold none.
const PROGRAM = /^([^:]*:(?:live|movie|series|season|episode):[^:]+|[^:]+)(?::(.*))?$/s;

/** A text without tag is a channel id: return parameters name channels so. */
export function parseTvEpgFocusTarget(target: unknown): TvEpgCell | null {
  const text = normalizeKey(target);
  if (!text) return null;
  const [, tag, rest = ''] = TAGGED.exec(text) ?? [];
  if (tag === 'channel') return { channelId: rest, programId: null };
  const [, channelId, programId] = (tag === 'program' && PROGRAM.exec(rest)) || [];
  return channelId ? { channelId, programId: programId || null } : { channelId: text, programId: null };
}
