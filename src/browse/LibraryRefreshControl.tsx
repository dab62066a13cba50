import { useTheme } from '../core/theme/ThemeProvider';
import { useIPTVAppState, useIPTVProfiles } from '../state';
import { RefreshControl } from '../ui/ui';

function usePullToRefresh() {
  const { isUpdating } = useIPTVAppState();
  const { currentProfile, refreshLibraryScope } = useIPTVProfiles();
  const onRefresh = () => {
    if (currentProfile && !isUpdating) void refreshLibraryScope();
  };
  return { refreshing: isUpdating, onRefresh };
}

/** Pull a list down to load the library anew. By itself: a load reports its progress many times a second. */
export function LibraryRefreshControl() {
  const { accent } = useTheme();
  return <RefreshControl {...usePullToRefresh()} tintColor={accent} />;
}
