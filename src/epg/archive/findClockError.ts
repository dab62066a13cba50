import type { EpgProgram } from '../../library/epgTypes';

const HOUR_MS = 3_600_000;
/** No time zone is further from another one that somebody would mistake it for, and many programmes come again a day later. */
const LARGEST_MS = 14 * HOUR_MS;

/**
 * Many servers mistake their time zone where they tell of one channel, though not in the document that tells of all. Gives
 * how many milliseconds the listed times are ahead of those of the same programmes in the document.
 */
export function findClockError(listed: readonly EpgProgram[], documented: readonly EpgProgram[]): number {
  const matches = new Map([[0, 0]]);
  for (const { title, start } of documented) {
    for (const other of listed) {
      const error = other.start - start;
      if (other.title !== title || error % HOUR_MS !== 0 || Math.abs(error) > LARGEST_MS) continue;
      matches.set(error, (matches.get(error) ?? 0) + 1);
    }
  }
  // Where they come again every hour, the smallest error is the best guess.
  const [error, count] = [...matches]
    .sort(([one], [other]) => Math.abs(one) - Math.abs(other))
    .reduce((best, each) => (each[1] > best[1] ? each : best));
  // Guides of different makers share one title or another.
  return count > documented.length / 2 ? error : 0;
}
