import { type ComponentType, createContext, useContext } from 'react';
import type { HomeDashboardProps, HomeTabSurfaceProps, LiveTabSurfaceProps } from '../../browse/tabSurface';
import type { HomeMountKey } from './mobile/homeMobileMounts';

/** The screens that the home screen frames. It knows none of them; the app brings them. */
export interface HomeParts {
  /** Shown while there is no provider. */
  welcome: ComponentType;
  tabs: Record<Exclude<HomeMountKey, 'home' | 'channels'>, ComponentType<HomeTabSurfaceProps>> & {
    home: ComponentType<HomeDashboardProps>;
    channels: ComponentType<LiveTabSurfaceProps>;
  };
}

export const HomePartsContext = createContext<HomeParts | null>(null);

export function useHomeParts(): HomeParts {
  const parts = useContext(HomePartsContext);
  if (!parts) throw new Error('useHomeParts must be used within a HomePartsContext');
  return parts;
}
