import { useEffect, useLayoutEffect } from 'react';
import { isIOS, isTV } from '../../core/device/runtimePlatform';
import { useNavigation, useRemovalHold, useRoute } from '../../ui/ui';
import { useManagedPlayerSession } from './ManagedPlayerSession';

/** The player's place in the stack. It draws nothing: the player itself lies above the stack. */
export function PlayerSessionRoute() {
  const { presentation, handleRouteBack, reportRouteTransition } = useManagedPlayerSession();
  const { key } = useRoute();
  const navigation = useNavigation();

  // On TV every way out goes through the player, which saves the position and chooses what gets focus.
  useRemovalHold(isTV && !presentation.allowRouteRemoval, handleRouteBack);

  useLayoutEffect(() => {
    // On an iPhone, the way back from the small window waits for it.
    if (!isTV && !isIOS) return;
    const report = (isReady: boolean) => () => reportRouteTransition(key, isReady);
    const offs = [
      navigation.on('transitionStart', report(false)),
      navigation.on('transitionEnd', report(true)),
    ];
    return () => {
      for (const off of offs) off();
    };
  }, [key, navigation, reportRouteTransition]);
  useEffect(() => () => reportRouteTransition(key, false), [key, reportRouteTransition]);
  return null;
}
