import { translationService } from '../i18n/translationService';

function failureText(status: string, operationName: string | undefined): string {
  return translationService.t('networkError', {
    status: operationName ? `${status} (${operationName})` : status,
  });
}

export class FetchWithProxyTimeoutError extends Error {
  override readonly name = 'FetchWithProxyTimeoutError';

  constructor(
    readonly timeoutMs: number,
    readonly operationName: string | undefined,
    cause: unknown,
  ) {
    super(failureText('Timeout', operationName), { cause });
  }
}

export class FetchWithProxyAbortError extends Error {
  override readonly name = 'FetchWithProxyAbortError';

  constructor(
    readonly operationName: string | undefined,
    cause: unknown,
  ) {
    super(failureText('Aborted', operationName), { cause });
  }
}

export class FetchWithProxyNetworkError extends Error {
  override readonly name = 'FetchWithProxyNetworkError';

  constructor(
    readonly operationName: string | undefined,
    cause: unknown,
  ) {
    super(failureText('Failed', operationName), { cause });
  }
}
