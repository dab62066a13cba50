/** Counts the changes of the library view; an edit names the count that it was based on. */
export function createLibraryEditRevision(): { get: () => number; bump: () => number } {
  let revision = 0;
  return {
    get: () => revision,
    bump: () => ++revision,
  };
}
