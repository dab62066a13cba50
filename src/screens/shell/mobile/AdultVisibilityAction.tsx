import { useAdultVisibilityAction } from '../useAdultVisibilityAction';
import { MobileHeaderAction } from './MobileHeaderAction';

export function AdultVisibilityAction({ compact }: { compact: boolean }) {
  return <MobileHeaderAction {...useAdultVisibilityAction()} compact={compact} />;
}
