import { useTranslation } from 'react-i18next';
import { useIPTVParental } from '../../state';
import { rememberTvRestoreFocusTarget } from '../../tv/focus/rememberTvFocus';
import { getTvFocusMemory } from '../../tv/focus/TvFocusMemory';
import { useNavigation } from '../../ui/ui';
import { ADULT_VISIBILITY_FOCUS_KEY } from './adultVisibilityFocusKey';

/** The control for adult content, which names what a press does: locking needs no PIN, unlocking does. */
export function useAdultVisibilityAction() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { isAdultUnlocked, lockAdultContent } = useIPTVParental();
  return {
    icon: isAdultUnlocked ? ('lock-open' as const) : ('lock' as const),
    label: t(isAdultUnlocked ? 'pin.action.lockAdult' : 'pin.action.unlockAdult'),
    isActive: isAdultUnlocked,
    onPress() {
      if (isAdultUnlocked) return lockAdultContent();
      rememberTvRestoreFocusTarget(getTvFocusMemory(), ADULT_VISIBILITY_FOCUS_KEY);
      navigation.navigate('PinSetup', {
        intent: 'unlockAdult',
        returnFocusKey: ADULT_VISIBILITY_FOCUS_KEY,
      });
    },
  };
}
