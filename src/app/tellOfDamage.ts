import { translationService } from '../core/i18n/translationService';
import { showAlert } from '../ui/ui';
import { HAS_DAMAGE } from './startAnewAfterDamage';

/** Why the library loads once more. */
export function tellOfDamage(): void {
  if (!sessionStorage.getItem(HAS_DAMAGE)) return;
  sessionStorage.removeItem(HAS_DAMAGE);
  showAlert(translationService.t('damagedData.title'), translationService.t('damagedData.message'));
}
