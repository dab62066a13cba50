/*
 * Turns flat guide rows into programme lists by channel key and normalizes their texts for display
 * on the way. The column list is the query's side of the row type, so the two have to change
 * together.
 */
import { normalizeDisplayText } from '../../core/displayText/normalizeDisplayText';
import type { EpgProgram, EpgRecord } from '../epgTypes';

export interface EpgRow {
  channel_key: string;
  program_id: string;
  title: string;
  description: string | null;
  start: number;
  end: number;
}

export const EPG_ROW_COLUMNS = 'channel_key, program_id, title, description, start, end';

export function compareByStart(a: { start: number }, b: { start: number }): number {
  return a.start - b.start;
}

export function epgRowsToRecord(rows: readonly EpgRow[]): EpgRecord {
  // A channel may be called "constructor".
  const record: EpgRecord = Object.create(null);
  for (const row of rows) {
    const program: EpgProgram = {
      id: row.program_id,
      channelId: row.channel_key,
      title: normalizeDisplayText(row.title),
      description: normalizeDisplayText(row.description ?? ''),
      start: row.start,
      end: row.end,
    };
    const programs = record[row.channel_key];
    if (programs) programs.push(program);
    else record[row.channel_key] = [program];
  }
  // The record's lists are sorted by start, whatever order the rows came in; equal starts keep
  // their row order.
  for (const programs of Object.values(record)) programs.sort(compareByStart);
  return record;
}
