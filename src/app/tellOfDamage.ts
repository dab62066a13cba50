import { translationService } from '../core/i18n/translationService';
import { showAlert } from '../ui/ui';
import { takeDamageToTell } from './startAnewAfterDamage';

/** Why the library loads once more. */
export function tellOfDamage(): void {
  if (!takeDamageToTell()) return;
  showAlert(translationService.t('damagedData.title'), translationService.t('damagedData.message'));
}
