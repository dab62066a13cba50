/*
 * Spreads the result of useAdultVisibilityAction into a header button; compact is set last and
 * wins.
 */
import { useAdultVisibilityAction } from '../useAdultVisibilityAction';
import { MobileHeaderAction } from './MobileHeaderAction';

export function MobileAdultVisibilityAction({ compact }: { compact: boolean }) {
  return <MobileHeaderAction {...useAdultVisibilityAction()} compact={compact} />;
}
