import { useTvPlatformMetrics } from '../tokens/useTvPlatformMetrics';
import { HorizontalRail, type RailItems } from './HorizontalRail';
import { TvSectionRail, type TvSectionRailProps } from './TvSectionRail';

export type TvChannelRailProps<T> = RailItems<T> &
  Pick<TvSectionRailProps, 'title' | 'subtitle' | 'action' | 'style'>;

/** A section of channel tiles. */
export function TvChannelRail<T>({ data, renderItem, keyExtractor, ...section }: TvChannelRailProps<T>) {
  const { layout, tile } = useTvPlatformMetrics();
  return (
    <TvSectionRail {...section}>
      <HorizontalRail
        data={data}
        gutter={layout.contentGutter}
        keyExtractor={keyExtractor}
        renderItem={renderItem}
        slotLength={tile.channelWidth + tile.gridGap}
      />
    </TvSectionRail>
  );
}
