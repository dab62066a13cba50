import { useTheme } from '../core/theme/ThemeProvider';
import { useIPTVAppState, useIPTVProfiles } from '../state';
import { RefreshControl } from '../ui/ui';

/** Pull a list down to load the library anew. By itself: a load reports its progress many times a second. */
export function LibraryRefreshControl() {
  const { accent } = useTheme();
  const { isUpdating } = useIPTVAppState();
  const { currentProfile, refreshLibraryScope } = useIPTVProfiles();
  const refresh = () => {
    if (currentProfile && !isUpdating) void refreshLibraryScope();
  };
  return <RefreshControl onRefresh={refresh} refreshing={isUpdating} tintColor={accent} />;
}
