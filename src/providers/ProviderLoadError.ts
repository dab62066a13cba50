import type { TranslationKey } from '../core/i18n/resources';
import { translationService } from '../core/i18n/translationService';

/** What people are told of a failed load. The code is the key of its text. */
export type ProviderLoadErrorCode = Extract<
  TranslationKey,
  | 'accountRefused'
  | 'authFailed'
  | 'connectionFailed'
  | 'loadStreamsError'
  | 'm3uDownloadError'
  | 'm3uEmptyError'
  | 'm3uFormatError'
>;

/** Looked up when it is shown: the language may have changed since the load failed. */
export function providerLoadErrorText(code: ProviderLoadErrorCode): string {
  // One of them has a place for details that would tell a viewer nothing.
  return translationService.t(code, { message: '' }).replace(/[\s:]+$/, '');
}

export class ProviderLoadError extends Error {
  override readonly name = 'ProviderLoadError';

  constructor(
    readonly code: ProviderLoadErrorCode,
    cause?: unknown,
  ) {
    super(providerLoadErrorText(code), { cause });
  }
}

export function hasLoadErrorCode(error: unknown, code: ProviderLoadErrorCode): boolean {
  return error instanceof ProviderLoadError && error.code === code;
}
