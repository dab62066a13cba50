import { useEffect, useLayoutEffect } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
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
    if (!isTV) return;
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
