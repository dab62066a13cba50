/*
 * Gives a tab the object that plays its entries, with leading set to 'record', and builds it anew
 * only when the tab or the services change.
 */
import { useMemo } from 'react';
import { createEntryPlayback } from '../../browse/createEntryPlayback';
import { useEntryPlaybackServices } from '../../browse/useEntryPlaybackServices';
import type { HomeTabId } from '../../core/routeParams';

export function useEntryPlayback(returnTab: HomeTabId, isActive: boolean) {
  const services = useEntryPlaybackServices(isActive);
  return useMemo(
    () => createEntryPlayback({ returnTab, leading: 'record' }, services),
    [returnTab, services],
  );
}
