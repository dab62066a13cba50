/*
 * Ties the focus objects of the home screen to the React lifecycle. One HomeFocus and one
 * FocusRescue live as long as the component; each commit first hands the rescue the current rails
 * and then lets it act.
 */
import { useCallback, useEffect, useLayoutEffect, useState } from 'react';
import type { HomeRouteParams } from '../../core/routeParams';
import { useTVFocusableRefMap } from '../../tv/focus/useTVFocusableRefMap';
import { useNewest } from '../../tv/useNewest';
import { useFocusEffect, useNavigation, useRoute } from '../../ui/ui';
import { FocusRescue } from './FocusRescue';
import { HomeFocus } from './HomeFocus';
import type { HomeRail } from './homeTiles';

export function useHomeFocus(rails: readonly HomeRail[]) {
  const navigation = useNavigation();
  const { returnContentKey }: HomeRouteParams = useRoute().params ?? {};
  const returnKey = useNewest(returnContentKey);
  const { refs, getRefCallback } = useTVFocusableRefMap();
  // The initializer runs once, so the return key is read through a function: a key that arrives
  // with later route params is still seen.
  const [focus] = useState(() => new HomeFocus(refs, () => returnKey.current));
  const [rescue] = useState(() => new FocusRescue(focus));
  // The engine tells of a tile that has gone before the effects of the same commit run.
  useLayoutEffect(() => rescue.setRails(rails));
  // Has no dependency list, so it runs after each commit, by which time the layout effect above
  // has passed on the new rails.
  useEffect(() => rescue.rescue());
  useFocusEffect(rescue.comeBack);
  /** Once served: people go on from there. */
  const forgetReturnKey = useCallback(() => {
    // Skips the navigation update when there is no key to clear.
    if (returnKey.current) navigation.setParams({ returnContentKey: undefined });
  }, [navigation]);
  return { focus, rescue, getRefCallback, forgetReturnKey };
}
