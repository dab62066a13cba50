import { measureRows } from '../../core/database/measureRows';
import { addedBytes, hasRoomForCopy, requireRoom } from '../../core/database/requireRoom';
import type { SqlDatabase } from '../../native/sqlEngine';
import { countRows } from './changeManyEpgPrograms';

/** As the published guide and its indexes have them. */
const TEXTS = [
  ...['channel_key', 'channel_key', 'channel_key'],
  ...['program_id', 'program_id'],
  ...['title', 'search_title', 'search_title', 'description'],
];
const BYTES_PER_PROGRAM = 190;
/** Each row and four of its indexes begin with the provider. */
const PROVIDERS_PER_PROGRAM = 5;
/** A guide that is moved takes the place of its copy. That of the next day has to find as much room again. */
const WITH_NEXT_COPY = 1.2;

/**
 * Looks for the room that the programmes of the imported tables take as the guide of a provider. Gives their number, and
 * whether there is room for them only when they are moved in parts.
 */
export async function requireRoomForGuide(
  db: SqlDatabase,
  providerId: string,
  tables: readonly string[],
  canMove = false,
): Promise<{ programs: number; mustMove: boolean }> {
  const bytesPerRow = BYTES_PER_PROGRAM + PROVIDERS_PER_PROGRAM * providerId.length;
  const guide = { count: 0, bytes: 0 };
  for (const from of tables) {
    const { count, bytes } = await measureRows(db, { from, texts: TEXTS, bytesPerRow });
    guide.count += count;
    guide.bytes += bytes;
  }
  const replaced = await countRows(db, 'epg_programs', 'provider_id = ?', [providerId]);
  const ofOthers = (await countRows(db, 'epg_programs')) - replaced;
  const copy = { ...guide, replaced, ofOthers };
  const mustMove =
    canMove && !(await hasRoomForCopy(db, copy)) && (await db.hasRoom(0, WITH_NEXT_COPY * addedBytes(copy)));
  if (!mustMove) await requireRoom(db, copy);
  return { programs: guide.count, mustMove };
}
