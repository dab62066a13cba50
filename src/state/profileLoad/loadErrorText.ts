import { isDiskFull } from '../../core/database/isDiskFull';
import { translationService } from '../../core/i18n/translationService';
import type { ProviderProfile } from '../../core/providerProfile';
import { type ProviderLoadErrorCode, providerLoadErrorText } from '../../providers/ProviderLoadError';

function stalkerErrorText(code: string, reason: unknown): string | null {
  if (code === 'cancelled') return null;
  if (code !== 'auth') return translationService.t('stalker.connectionFailed');
  const refusal = translationService.t('stalker.authFailed');
  return typeof reason === 'string' ? `${refusal} ${reason}` : refusal;
}

/** What to tell people of a failed load; `null` is nothing. Messages that are not meant for them stay in the log. */
export function loadErrorText(profile: ProviderProfile, error: unknown): string | null {
  if (isDiskFull(error)) return translationService.t('diskFull');
  const { name, code, message = '', cause } = (error ?? {}) as Partial<Error> & { code?: unknown };
  // Errors of a load that ran beside the page keep these, but not their class.
  if (name === 'ProviderLoadError') return providerLoadErrorText(code as ProviderLoadErrorCode);
  if (code === 'invalidAddress') return message;
  if (profile.type === 'stalker' && typeof code === 'string') return stalkerErrorText(code, cause);
  return translationService.t('unknownError');
}
