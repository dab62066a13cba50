import { useCallback, useState } from 'react';
import type { HomeRouteParams } from '../../core/routeParams';
import { useTVFocusableRefMap } from '../../tv/focusReturn/useTVFocusableRefMap';
import { useNewest } from '../../tv/useNewest';
import { useNavigation, useRoute } from '../../ui/ui';
import { HomeFocus } from './HomeFocus';

export function useHomeFocus() {
  const navigation = useNavigation();
  const { returnContentKey }: HomeRouteParams = useRoute().params ?? {};
  const returnKey = useNewest(returnContentKey);
  const { refs, getRefCallback } = useTVFocusableRefMap();
  const [focus] = useState(() => new HomeFocus(refs, () => returnKey.current));
  /** Once served: people go on from there. */
  const forgetReturnKey = useCallback(() => {
    if (returnKey.current) navigation.setParams({ returnContentKey: undefined });
  }, [navigation]);
  return { focus, getRefCallback, forgetReturnKey };
}
