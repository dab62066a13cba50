/**
 * For queries over a whole guide: an index serves them without a look at every row, as comparing `expires_at`
 * would need. Few rows have expired, because each open deletes them.
 */
export const IS_UNEXPIRED = 'rowid NOT IN (SELECT rowid FROM epg_programs WHERE expires_at <= ?)';
