import type { TranslationKey } from '../../core/i18n/resources';
import { translationService } from '../../core/i18n/translationService';
import type { ProviderProfile } from '../../core/providerProfile';
import { getM3UFormatErrorText } from '../../providers/m3u/getM3UFormatErrorText';

const SHOWN_MESSAGES: readonly TranslationKey[] = [
  'corsError',
  'connectionFailed',
  'loadStreamsError',
  'authFailed',
  'm3uDownloadError',
  'm3uEmptyError',
];
const SHOWN_BEGINNINGS = ['Invalid Linkvane', 'Invalid URL'];

function stalkerErrorText(code: string): string | null {
  if (code === 'cancelled') return null;
  return translationService.t(code === 'auth' ? 'stalker.authFailed' : 'stalker.connectionFailed');
}

/** What to tell people of a failed load; `null` is nothing. Messages that are not meant for them stay in the log. */
export function loadErrorText(profile: ProviderProfile, error: unknown): string | null {
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown };
  if (profile.type === 'stalker' && typeof code === 'string') return stalkerErrorText(code);
  const text = typeof message === 'string' ? message : '';
  const isShown =
    SHOWN_MESSAGES.some((key) => text === translationService.t(key)) ||
    text === getM3UFormatErrorText() ||
    SHOWN_BEGINNINGS.some((beginning) => text.startsWith(beginning));
  return isShown ? text : translationService.t('unknownError');
}
