import type { Ref } from 'react';
import type { HomeTabId } from '../core/routeParams';
import type { TvContentSurfaceHandle } from '../tv/focus/TvContentSurfaceHandle';

/** What the home screen hands to each of its tabs. */
export interface HomeTabSurfaceProps {
  ref?: Ref<TvContentSurfaceHandle>;
  /** False: the tab neither loads nor takes focus by itself. */
  isActive: boolean;
  /** On TV: the sidebar has the focus, or is about to get it. No list asks for it then. */
  isSidebarOpen?: boolean;
  onReturnToSidebar(): void;
  /** On TV: the tab takes the focus by itself, out of the sidebar. */
  onTvContentFocusClaim?(): void;
}

export interface LiveTabSurfaceProps extends HomeTabSurfaceProps {
  initialSelectedGroup: string | undefined;
  onSelectedGroupChange(group: string | undefined): void;
  forcedViewMode?: 'list' | 'epg';
  returnTab: 'channels' | 'epg';
  /** Each new value: the press that chose the tab or the provider may arrive once more, and is to play nothing. */
  tvSelectSuppressionKey: number;
}

export interface HomeDashboardProps {
  ref?: Ref<TvContentSurfaceHandle>;
  /** False: another tab is shown. */
  isActive?: boolean;
  isSidebarOpen?: boolean;
  onTabSwitch(tab: HomeTabId): void;
  /** The element that takes the first focus is there. */
  onPrimaryContentReady?(): void;
}
