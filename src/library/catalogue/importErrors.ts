import type { LibraryKind } from '../libraryTypes';

/** A section would shrink to next to nothing; it is accepted when it still does so some time later. */
export class ProviderLibraryDestructiveSnapshotError extends Error {
  override readonly name = 'ProviderLibraryDestructiveSnapshotError';
  readonly code = 'destructive-snapshot';

  constructor(readonly section: LibraryKind) {
    super(`destructive ${section} snapshot requires confirmation`);
  }
}

/** A later load of the provider has published before this one. */
export class ProviderLibraryStaleGenerationError extends Error {
  override readonly name = 'ProviderLibraryStaleGenerationError';
  readonly code = 'stale-generation';

  constructor() {
    super('provider import belongs to an obsolete source generation');
  }
}

const WEB_ADDRESS = /https?:\/\/[^\s"']*/gi;
const SECRET_VALUE = /([?&](?:username|password|token|key|auth)=)[^&\s]*/gi;
const LONGEST_ERROR_TEXT = 500;

/** The error's text as it may be stored and logged: providers' addresses hold logins. */
export function redactImportError(error: unknown): string {
  const text = error instanceof Error ? error.message : String(error ?? 'import failed');
  return text
    .replace(WEB_ADDRESS, '[redacted-url]')
    .replace(SECRET_VALUE, '$1[redacted]')
    .slice(0, LONGEST_ERROR_TEXT);
}
