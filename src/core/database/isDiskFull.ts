const CODES = new Set<unknown>(['SQLITE_FULL', 'ENOSPC']);

/** Whether the error, or what has caused it, is that a file or a database found no more room. */
export function isDiskFull(error: unknown): boolean {
  const { code, cause } = (error ?? {}) as { code?: unknown; cause?: unknown };
  return CODES.has(code) || (cause !== undefined && isDiskFull(cause));
}
