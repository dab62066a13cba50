import { type ComponentType, createContext, type Ref, useContext } from 'react';
import type { PlayerRouteParams } from '../../../core/routeParams';
import type { TvContentSurfaceHandle } from '../../../tv/TvContentSurfaceHandle';
import type { HomeMountKey } from './mobile/homeMobileMounts';

export interface HomeTabSurfaceProps {
  ref?: Ref<TvContentSurfaceHandle>;
  /** False: the tab neither loads nor takes focus by itself. */
  isActive: boolean;
  /** Inside the phone's frame, which has a header already. */
  embedded: boolean;
  onReturnToSidebar(): void;
  /** On TV: the tab takes the focus by itself, out of the sidebar. */
  onTvContentFocusClaim?(): void;
}

export interface LiveTabSurfaceProps extends HomeTabSurfaceProps {
  initialSelectedGroup: string | undefined;
  onSelectedGroupChange(group: string | undefined): void;
  initialViewMode: 'list';
  forcedViewMode?: 'list' | 'epg';
  returnTab: 'channels' | 'epg';
  /** Each new value: the select key that is still down belongs to the sidebar. */
  tvSelectSuppressionKey: number;
}

/** What the home screen needs from parts of the app that it does not know; the app brings it. */
export interface HomeParts {
  tabs: Record<Exclude<HomeMountKey, 'home' | 'channels'>, ComponentType<HomeTabSurfaceProps>> & {
    channels: ComponentType<LiveTabSurfaceProps>;
  };
  /** Focus may leave the content for it. */
  isMiniPlayerShown: boolean;
  /** Shows the player; what it plays was handed to `playStream` before. */
  openPlayer(params: PlayerRouteParams): void;
}

export const HomePartsContext = createContext<HomeParts | null>(null);

export function useHomeParts(): HomeParts {
  const parts = useContext(HomePartsContext);
  if (!parts) throw new Error('useHomeParts must be used within a HomePartsContext');
  return parts;
}
