import type { SqlDatabase } from '../../native/sqlEngine';
import type { LibraryKind } from '../libraryTypes';
import { LIBRARY_KINDS } from './libraryTables';
import { initializeProviderLibraryDatabase } from './providerLibraryDatabase';

type Completion = Record<LibraryKind, boolean>;

interface SessionRow {
  section: string;
  state: string;
  generation: string | null;
  /** Also of an import that was published without a part of its section. */
  error: string | null;
}

type SourceRow = { generation: string | null } & Record<LibraryKind, number | null>;

/**
 * Which sections hold a whole published import, of the given load if one is named. An import that still runs does
 * not hide the last published one; one that failed does.
 */
export async function getProviderLibrarySectionCompletion(
  sourceId: string,
  sourceGeneration?: string,
): Promise<Completion> {
  const db = await initializeProviderLibraryDatabase();
  return db.exclusive((alone) => readCompletion(alone, sourceId, sourceGeneration));
}

async function readCompletion(
  db: SqlDatabase,
  sourceId: string,
  wanted: string | undefined,
): Promise<Completion> {
  // The order in which they began tells the latest also where the clock was put right in between.
  const [sessions, source] = await Promise.all([
    db.all<SessionRow>(
      `SELECT section, state, source_generation AS generation, error FROM provider_import_sessions
       WHERE source_id = ? AND section IS NOT NULL
       ORDER BY finished_at IS NULL, rowid DESC`,
      [sourceId],
    ),
    db.first<SourceRow>(
      `SELECT source_generation AS generation, live_complete AS live, movie_complete AS movie,
         series_complete AS series FROM provider_sources WHERE source_id = ?`,
      [sourceId],
    ),
  ]);
  const isWanted = (generation: string | null) => !wanted || generation === wanted;

  // Published before sections had markers: always as a whole.
  if (source && !wanted && sessions.length === 0 && LIBRARY_KINDS.every((kind) => source[kind] === null)) {
    await db.run(
      `UPDATE provider_sources SET live_complete = 1, movie_complete = 1, series_complete = 1
       WHERE source_id = ?`,
      [sourceId],
    );
    return { live: true, movie: true, series: true };
  }
  const isComplete = (kind: LibraryKind) => {
    const latest = sessions.find(({ section }) => section === kind);
    if (latest) return latest.state === 'published' && latest.error === null && isWanted(latest.generation);
    return source !== null && source[kind] === 1 && isWanted(source.generation);
  };
  return { live: isComplete('live'), movie: isComplete('movie'), series: isComplete('series') };
}
