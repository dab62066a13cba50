import { memo, type ReactNode, useState } from 'react';
import type { HomeTabSurfaceProps } from '../../browse/tabSurface';
import { isAndroidTV } from '../../core/device/runtimePlatform';
import { StyleSheet, View } from '../../ui/ui';
import { useHomeParts } from './HomeParts';
import type { HomeShell, HomeShellState } from './HomeShell';
import { getHomeMobileMountKey, type HomeMountKey } from './mobile/homeMobileMounts';

export interface HomeContentRouterProps {
  shell: HomeShell;
  state: HomeShellState;
}

const MOUNT_ORDER: readonly HomeMountKey[] = [
  'home',
  'channels',
  'movies',
  'series',
  'favorites',
  'recent',
  'settings',
  'search',
];

/** These two ask for nothing while the sidebar has the focus. */
const isQuietTab = (key: HomeMountKey) => key === 'favorites' || key === 'recent';

/** A TV mounts the active tab alone; a phone keeps the last ones, hidden, so that they stay where they were. */
export const HomeContentRouter = memo(function HomeContentRouter(props: HomeContentRouterProps) {
  const { shell, state } = props;
  const { isTV } = shell.services;
  const activeKey = getHomeMobileMountKey(state.activeTab);
  const isMounted = (key: HomeMountKey) =>
    key === activeKey || (!isTV && state.mobileMountedTabs.includes(key));
  const surfaces = useSurfaces(shell, state);
  const followFocus = () => {
    shell.contentGainedFocus();
    // On its way to the sidebar the focus may fall on a poster: those move when the sidebar opens.
    if (isAndroidTV && activeKey !== 'home' && !shell.isSidebarFocused) shell.claimContentFocus();
  };
  return MOUNT_ORDER.filter(isMounted).map((key) => (
    <View
      key={key}
      onFocusCapture={isTV ? followFocus : undefined}
      style={[styles.tab, key !== activeKey && styles.hidden]}
    >
      {surfaces(key)}
    </View>
  ));
});

function useSurfaces(shell: HomeShell, state: HomeShellState): (key: HomeMountKey) => ReactNode {
  const { tabs } = useHomeParts();
  // Kept here: on a TV the live tab forgets it with every change of the tab.
  const [liveCategoryId, setLiveCategoryId] = useState<string>();
  const { isTV } = shell.services;
  const { activeTab, isSidebarExpanded, tvSelectSuppressionKey } = state;
  const isSidebarOpen = isAndroidTV && isSidebarExpanded;

  return (key) => {
    const isShown = key === getHomeMobileMountKey(activeTab);
    const props: HomeTabSurfaceProps = {
      ref: shell.contentRefs[key],
      isActive: isShown && !(isQuietTab(key) && isSidebarOpen),
      isSidebarOpen,
      onReturnToSidebar: shell.returnToSidebar,
      onTvContentFocusClaim: isTV && !isQuietTab(key) ? shell.claimContentFocus : undefined,
    };
    if (key === 'home') {
      return (
        <tabs.home
          ref={props.ref}
          isActive={isShown}
          isSidebarOpen={isSidebarExpanded}
          onPrimaryContentReady={isTV ? shell.homeContentIsReady : undefined}
          onTabSwitch={shell.pressTab}
        />
      );
    }
    if (key !== 'channels') {
      const Surface = tabs[key];
      return <Surface {...props} />;
    }
    const view = !isTV && activeTab === 'epg' ? 'epg' : 'list';
    return (
      <tabs.channels
        {...props}
        forcedViewMode={isTV ? undefined : view}
        initialSelectedGroup={liveCategoryId}
        onSelectedGroupChange={setLiveCategoryId}
        returnTab={view === 'epg' ? 'epg' : 'channels'}
        tvSelectSuppressionKey={tvSelectSuppressionKey}
      />
    );
  };
}

const styles = StyleSheet.create({
  tab: { flex: 1, minHeight: 0 },
  hidden: { display: 'none' },
});
