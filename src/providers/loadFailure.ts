/** Why a load brought nothing at all. */
export type LoadFailure = 'refused' | 'unanswered';

const WITHOUT_ANSWER = new Set<unknown>([
  'FetchWithProxyNetworkError',
  'FetchWithProxyTimeoutError',
  // Of a portal.
  'network',
  'timeout',
  // Of a download.
  'EAI_AGAIN',
  'ECONNREFUSED',
  'EHOSTUNREACH',
  'ENETDOWN',
  'ENETUNREACH',
  'ENOTFOUND',
  'ETIMEDOUT',
]);

/** Without an answer, the house may be without internet. Whoever does answer must not be asked too often. */
export function loadFailureOf(error: unknown): LoadFailure {
  const { name, code, cause } = (error ?? {}) as { name?: unknown; code?: unknown; cause?: unknown };
  if (WITHOUT_ANSWER.has(name) || WITHOUT_ANSWER.has(code)) return 'unanswered';
  return cause === undefined ? 'refused' : loadFailureOf(cause);
}
