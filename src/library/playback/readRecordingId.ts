const MARK = '_catchup_';

export interface RecordingId {
  channelId: string;
  /** When the programme began. */
  startMs: number;
}

/** Recordings have no record in the library; their channel and their start stand in their ids and keys. */
export function readRecordingId(id: string): RecordingId | null {
  const end = id.indexOf(MARK);
  if (end <= 0) return null;
  return { channelId: id.slice(0, end), startMs: Number(id.slice(end + MARK.length)) };
}
