import { isDiskFull } from '../../core/database/isDiskFull';
import { translationService } from '../../core/i18n/translationService';
import type { ProviderProfile } from '../../core/providerProfile';
import { InvalidProviderAddressError } from '../../providers/InvalidProviderAddressError';
import { ProviderLoadError, providerLoadErrorText } from '../../providers/ProviderLoadError';

function stalkerErrorText(code: string): string | null {
  if (code === 'cancelled') return null;
  return translationService.t(code === 'auth' ? 'stalker.authFailed' : 'stalker.connectionFailed');
}

/** What to tell people of a failed load; `null` is nothing. Messages that are not meant for them stay in the log. */
export function loadErrorText(profile: ProviderProfile, error: unknown): string | null {
  if (isDiskFull(error)) return translationService.t('diskFull');
  if (error instanceof ProviderLoadError) return providerLoadErrorText(error.code);
  if (error instanceof InvalidProviderAddressError) return error.message;
  const { code } = (error ?? {}) as { code?: unknown };
  if (profile.type === 'stalker' && typeof code === 'string') return stalkerErrorText(code);
  return translationService.t('unknownError');
}
