import { useTheme } from '../../core/theme/ThemeProvider';
import { TvFocusableSurface } from '../../tv/kit';
import { ActivityIndicator, Text } from '../../ui/ui';
import { DRAWER_ROW_HEIGHT, drawerRow } from './drawerRow';

interface DrawerListEndProps {
  isLoadingMore: boolean;
  loadMoreFailed: boolean;
  retryLabel: string;
  onLoadMore(): void;
}

/** Below the last channel, while more of them come or have failed to. */
export function DrawerListEnd({ isLoadingMore, loadMoreFailed, retryLabel, onLoadMore }: DrawerListEndProps) {
  const { accent } = useTheme();
  if (isLoadingMore) return <ActivityIndicator color={accent} style={{ height: DRAWER_ROW_HEIGHT }} />;
  return loadMoreFailed ? (
    <TvFocusableSurface
      accessibilityLabel={retryLabel}
      lowCost
      onPress={onLoadMore}
      style={drawerRow.row}
      variant="row"
    >
      <Text style={[drawerRow.name, { color: accent }]}>{retryLabel}</Text>
    </TvFocusableSurface>
  ) : null;
}
