import { useEffect } from 'react';
import type { IPTVLibraryAccessValue } from '../../state/contexts/contextValues';
import type { AdultContentQuestion } from '../../state/libraryAccess/ItemClassifier';
import { type Route, rootNavigation } from '../../ui/ui';
import { resetToHome } from './resetToHome';

interface ShownSeries {
  id: string;
  providerId?: string;
}

/** What the details on this route are about. */
export function getShownItem({ name, params = {} }: Route): AdultContentQuestion | null {
  const providerId = params.providerId as string | undefined;
  if (name === 'MediaInfo' && params.id)
    return { id: params.id as string, type: params.type as 'vod' | 'series', providerId };
  const series = params.series as ShownSeries | undefined;
  if ((name !== 'Season' && name !== 'Episode') || !series) return null;
  return { ...series, type: 'series', providerId: providerId ?? series.providerId };
}

interface AdultRouteGuard {
  isAdultUnlocked: boolean;
  resolveAdultContent: IPTVLibraryAccessValue['resolveAdultContent'];
}

/** Details of adult titles are left as soon as they are locked. */
export function useAdultRouteGuard({ isAdultUnlocked, resolveAdultContent }: AdultRouteGuard): void {
  useEffect(() => {
    if (isAdultUnlocked) return;
    let latest = 0;
    const check = async () => {
      latest += 1;
      const own = latest;
      const route = rootNavigation.isReady() ? rootNavigation.getCurrentRoute() : undefined;
      const item = route && getShownItem(route);
      // Without an answer the details stay: the player asks again before it plays.
      const isAdult = item ? await resolveAdultContent(item).catch(() => false) : false;
      if (isAdult && own === latest) resetToHome(route?.key);
    };
    void check();
    const off = rootNavigation.onStateChange(() => void check());
    return () => {
      latest += 1;
      off();
    };
  }, [isAdultUnlocked, resolveAdultContent]);
}
