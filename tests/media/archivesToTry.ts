import type { ArchiveFaults } from './archive';

/** Channels with programmes of the past, each from another kind of server. */
export const ARCHIVES_TO_TRY = {
  'Archive without a length': { sends: 'the whole without a length' },
  'Archive without ranges': { sends: 'the whole' },
  'Archive whose clock jumps': { clockJumps: true },
  'Archive cut within a packet': { cutBytes: 100 },
  'Archive that ends early': { missingBytes: 200_000 },
  'Archive as slow as the clock': { isSlow: true },
  'Archive from end to end, as slow as the clock': { sends: 'the whole without a length', isSlow: true },
  'Archive in minutes': { sendsPartsFrom: 'their minute', runsOn: 3 },
  'Archive with lost minutes': { sendsPartsFrom: 'their minute', runsOn: 3, keptSeconds: 70 },
  'Archive without a minute': { sendsPartsFrom: 'their minute', lostMinute: 20 },
  'Archive that begins anew': { sendsPartsFrom: 'the beginning' },
  'Archive that heeds no start': { sends: 'the whole without a length', heedsNoStart: true },
} as const satisfies Record<string, ArchiveFaults>;

export type ArchiveName = keyof typeof ARCHIVES_TO_TRY;
