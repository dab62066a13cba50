/*
 * Puts a horizontal rail inside a titled section, taking gutter, tile width and gap from the same
 * metrics hook that the section reads.
 */
import { useTvPlatformMetrics } from '../tokens/useTvPlatformMetrics';
import { HorizontalRail, type RailItems } from './HorizontalRail';
import { TvSectionRail, type TvSectionRailProps } from './TvSectionRail';

export type TvPosterRailProps<T> = RailItems<T> &
  Pick<TvSectionRailProps, 'title' | 'subtitle' | 'action' | 'style' | 'onLayout'> & {
    /** Of one slot, gap included; without it that of a poster. */
    itemWidth?: number;
    initialScrollIndex?: number;
  };

/** A section of posters. */
export function TvPosterRail<T>(props: TvPosterRailProps<T>) {
  // What is not named here, such as title and onLayout, goes to the section, so a new prop for the
  // rail must be taken out here and passed on below by hand.
  const { data, renderItem, keyExtractor, itemWidth, initialScrollIndex, ...section } = props;
  const { layout, tile } = useTvPlatformMetrics();
  return (
    <TvSectionRail {...section}>
      <HorizontalRail
        data={data}
        gutter={layout.contentGutter}
        initialScrollIndex={initialScrollIndex}
        keyExtractor={keyExtractor}
        renderItem={renderItem}
        slotLength={itemWidth ?? tile.posterWidth + tile.gridGap}
      />
    </TvSectionRail>
  );
}
