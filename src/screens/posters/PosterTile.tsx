/*
 * Draws one film or series as a list tile. The caller decides size, selection and what a press
 * does, while picture, texts and icon are derived here from the title and its kind.
 */
import { useTranslation } from 'react-i18next';
import { getPosterUri } from '../../tv/lists/getPosterUri';
import { TvListTile, type TvListTileProps } from '../../tv/tiles/TvListTile';
import type { PosterTitle } from './posterEntries';
import { POSTER_KINDS, type PosterKind } from './posterKinds';

interface PosterTileProps
  extends Pick<
    TvListTileProps,
    'ref' | 'width' | 'height' | 'imageHeight' | 'selected' | 'onPress' | 'onLongPress'
  > {
  kind: PosterKind;
  title: PosterTitle;
  showProviderBadge: boolean;
  /** 0: there are none, or nobody knows. */
  seasonCount: number;
}

/**
 * The remaining props are spread first, so the ones derived below win over any of the same name. A
 * season count of 0 leaves the subtitle out.
 */
export function PosterTile({ kind, title, showProviderBadge, seasonCount, ...tile }: PosterTileProps) {
  const { t } = useTranslation();
  return (
    <TvListTile
      {...tile}
      accessibilityLabel={title.name}
      iconName={POSTER_KINDS[kind].icon}
      imageFit="contain"
      imageUri={getPosterUri(title.cover)}
      providerName={showProviderBadge ? title.providerName : undefined}
      subtitle={seasonCount > 0 ? t('tv.seasonsCount', { count: seasonCount }) : undefined}
      title={title.name}
    />
  );
}
