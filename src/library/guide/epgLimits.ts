const DAY_MS = 86_400_000;

/** Most channel keys in one IN or VALUES list. */
export const EPG_DB_CHANNEL_KEY_CHUNK_SIZE = 450;
/** Programmes that a caller gathers for one `insertBatch`. */
export const EPG_DB_IMPORT_BATCH_SIZE = 500;
/** How long a written row is served. */
export const EPG_DB_DEFAULT_TTL_MS = 35 * DAY_MS;
export const EPG_DB_MAX_PROGRAM_DURATION_MS = 14 * DAY_MS;
export const EPG_DB_TITLE_MAX_CHARS = 256;
export const EPG_DB_DESCRIPTION_MAX_CHARS = 4096;
