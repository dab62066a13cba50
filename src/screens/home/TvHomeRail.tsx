/*
 * Draws one rail of the TV dashboard and steers the focus in and around it. The context shared by
 * the tiles supplies the focus memory: the rail records its vertical position there and asks it
 * which tile to show first. Focus changes inside the row go to an `UpperNeighbour`, which decides
 * whether the see-all action above can be reached, and leaving the rail resets it.
 */
import { memo, useContext, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MiniPlayerDoorway } from '../../browse/MiniPlayerDoorway';
import type { HomeTabId } from '../../core/routeParams';
import { useMiniPlayerFocusEscape } from '../../state';
import { TvFocusBoundary, TvSectionRail } from '../../tv/kit';
import { HorizontalRail } from '../../tv/lists/HorizontalRail';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { TVFocusGuideView, type TvElement, View } from '../../ui/ui';
import type { HomeRail, HomeTile } from './homeTiles';
import { type HomeTileHost, HomeTileHostContext, TvHomeTile, useHomeTileSize } from './TvHomeTile';
import { TvRailAction } from './TvRailAction';
import { UpperNeighbour } from './UpperNeighbour';

export interface TvHomeRailProps extends HomeRail {
  onSeeAll(tab: HomeTabId): void;
}

const keyOf = ({ key }: HomeTile) => key;

/** Going up and down, people come back to the tile that they left in it. */
export const TvHomeRail = memo(function TvHomeRail(props: TvHomeRailProps) {
  const { id, titleKey, seeAllTab, tiles, onSeeAll } = props;
  const { t } = useTranslation();
  // The cast drops the `null` that the context has by default. Outside a provider, taking `focus`
  // from it throws.
  const { focus } = useContext(HomeTileHostContext) as HomeTileHost;
  // Asked once, on mount. Later focus moves leave the index alone, as it only says where the list
  // starts.
  const [initialScrollIndex] = useState(() => focus.indexToShow(tiles));
  const { pitch } = useHomeTileSize();
  const { layout } = useTvPlatformMetrics();
  const isMiniPlayerShown = useMiniPlayerFocusEscape();
  // Always in reach, it would lie in the way up from the other tiles, and in the way down from above.
  const [seeAll] = useState(() => new UpperNeighbour());
  // A function rather than a value, because `follow` calls it after measuring and needs the key
  // selected at that moment.
  const isAtEnd = () => focus.selectedKey.get() === tiles.at(-1)?.key;
  // `forget` can be handed over bare, since it is an arrow field bound to its instance.
  return (
    <TVFocusGuideView
      onFocusLeave={seeAll.forget}
      onLayout={({ nativeEvent }) => focus.railTops.set(id, nativeEvent.layout.y)}
    >
      <TvSectionRail
        action={<TvRailAction label={t('home.seeAll')} onPress={() => onSeeAll(seeAllTab)} place={seeAll} />}
        title={t(titleKey)}
      >
        <View onFocusCapture={({ target }) => seeAll.follow(target as TvElement, isAtEnd)}>
          <TvFocusBoundary autoFocus trapFocusRight={!isMiniPlayerShown}>
            <HorizontalRail<HomeTile>
              data={tiles}
              gutter={layout.contentGutter}
              initialScrollIndex={initialScrollIndex}
              keyExtractor={keyOf}
              renderItem={({ item, index }) => <TvHomeTile index={index} railId={id} tile={item} />}
              slotLength={pitch}
            />
          </TvFocusBoundary>
          <MiniPlayerDoorway />
        </View>
      </TvSectionRail>
    </TVFocusGuideView>
  );
});
