import { translationService } from '../../core/i18n/translationService';

/** The text has a place for details that would tell a viewer nothing. Whoever shows the message knows it by this. */
export function getM3UFormatErrorText(): string {
  return translationService.t('m3uFormatError', { message: '' }).replace(/[\s:]+$/, '');
}
