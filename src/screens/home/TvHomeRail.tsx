import { memo, useContext, useState, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import type { HomeTabId } from '../../core/routeParams';
import { TvFocusBoundary, TvSectionRail } from '../../tv/kit';
import { HorizontalRail } from '../../tv/rails/HorizontalRail';
import { useTvFocusNodeRefs } from '../../tv/surface/useTvFocusNodeRefs';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import type { HomeRail, HomeTile } from './homeTiles';
import { type HomeTileHost, HomeTileHostContext, TvHomeTile, useHomeTileSize } from './TvHomeTile';
import { TvRailAction } from './TvRailAction';

export interface TvHomeRailProps extends HomeRail {
  onSeeAll(tab: HomeTabId): void;
}

const keyOf = ({ key }: HomeTile) => key;
const SEE_ALL = ['see-all'];

/** Going up and down, people come back to the tile that they left in it. Beyond its last one is the way to the rest. */
export const TvHomeRail = memo(function TvHomeRail(props: TvHomeRailProps) {
  const { id, titleKey, seeAllTab, tiles, onSeeAll } = props;
  const { t } = useTranslation();
  const { focus } = useContext(HomeTileHostContext) as HomeTileHost;
  const [initialScrollIndex] = useState(() => focus.indexToShow(tiles));
  const { pitch } = useHomeTileSize();
  const { layout } = useTvPlatformMetrics();
  const { nodeByKey, refCallbacks } = useTvFocusNodeRefs(SEE_ALL);
  const seeAll = nodeByKey.get('see-all');
  const { selectedKey } = focus;
  // From anywhere else it would lie in the way up and down.
  const isAtEnd = useSyncExternalStore(selectedKey.subscribe, () => selectedKey.get() === tiles.at(-1)?.key);
  return (
    <TvSectionRail
      action={
        <TvRailAction
          ref={refCallbacks.get('see-all')}
          focusable={isAtEnd}
          label={t('home.seeAll')}
          nextFocusRight={seeAll}
          onPress={() => onSeeAll(seeAllTab)}
        />
      }
      onLayout={({ nativeEvent }) => focus.railTops.set(id, nativeEvent.layout.y)}
      title={t(titleKey)}
    >
      <TvFocusBoundary autoFocus>
        <HorizontalRail<HomeTile>
          data={tiles}
          gutter={layout.contentGutter}
          initialScrollIndex={initialScrollIndex}
          keyExtractor={keyOf}
          renderItem={({ item, index }) => (
            <TvHomeTile
              index={index}
              nextFocusRight={index === tiles.length - 1 ? seeAll : undefined}
              railId={id}
              tile={item}
            />
          )}
          slotLength={pitch}
        />
      </TvFocusBoundary>
    </TvSectionRail>
  );
});
