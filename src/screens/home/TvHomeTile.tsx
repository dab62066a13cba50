import { createContext, memo, useContext, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { useLiveProgram } from '../../browse/LivePrograms';
import { isAppleTV } from '../../core/device/runtimePlatform';
import { useTheme } from '../../core/theme/ThemeProvider';
import { getPosterUri } from '../../tv/lists/getPosterUri';
import { TvListTile } from '../../tv/tiles/TvListTile';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import type { TvElement } from '../../ui/ui';
import type { HomeFocus } from './HomeFocus';
import { getHomeTileLook } from './homeTileLook';
import type { HomeTile } from './homeTiles';

/** A tile and its place, to which the focus goes when the tile has gone. */
export interface PlacedTile {
  tile: HomeTile;
  railId: string;
  index: number;
}

/** What the tiles of the dashboard share. It never changes, so that no tile is drawn again for it. */
export interface HomeTileHost {
  focus: HomeFocus;
  getRefCallback(key: string): (element: TvElement | null) => void;
  press(tile: HomeTile): void;
  openMenu(placed: PlacedTile): void;
}

export const HomeTileHostContext = createContext<HomeTileHost | null>(null);

/** The size of a tile, and how far the next one is. */
export function useHomeTileSize() {
  const { posterWidth, posterHeight, posterImageHeight, gridGap } = useTvPlatformMetrics().tile;
  const width = posterWidth + (isAppleTV ? 14 : 0);
  const more = isAppleTV ? 18 : 0;
  return {
    width,
    height: posterHeight + more,
    imageHeight: posterImageHeight + more,
    pitch: width + gridGap,
  };
}

/** The focused tile draws itself alone: a key press must not wait for the whole dashboard. */
export const TvHomeTile = memo(function TvHomeTile(props: PlacedTile) {
  const { tile, railId, index } = props;
  const host = useContext(HomeTileHostContext) as HomeTileHost;
  const { t } = useTranslation();
  const { accent } = useTheme();
  const { pitch: _, ...size } = useHomeTileSize();
  const { selectedKey } = host.focus;
  const isSelected = useSyncExternalStore(selectedKey.subscribe, () => selectedKey.get() === tile.key);
  const program = useLiveProgram(tile.key);
  const look = getHomeTileLook(tile, t, program);
  const remember = () => host.focus.remember(tile.key);
  return (
    <TvListTile
      ref={host.getRefCallback(tile.key)}
      {...size}
      accessibilityLabel={look.badge ? `${look.badge}: ${look.title}` : look.title}
      iconName={look.iconName}
      imageFit={look.imageFit}
      imageUri={getPosterUri(look.picture)}
      onFocus={remember}
      onLongPress={() => {
        remember();
        host.openMenu({ tile, railId, index });
      }}
      onPress={() => {
        remember();
        host.press(tile);
      }}
      progress={(look.progress ?? 0) * 100}
      selected={isSelected}
      showSubtitleOnCompact={look.iconName === 'tv'}
      statusBadge={look.badge ? { iconName: 'favorite', color: accent } : undefined}
      subtitle={look.subtitle}
      title={look.title}
    />
  );
});
