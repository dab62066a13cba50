/** Times are milliseconds since the epoch. */
export interface EpgProgram {
  id: string;
  channelId: string;
  title: string;
  description?: string;
  start: number;
  end: number;
}

/** Channel key to programmes sorted by `start`. Keys are outside text: build records without a prototype. */
export type EpgRecord = Record<string, EpgProgram[]>;
