/*
 * Fills the side panel with the cover, description and name of one title, or with a hint while
 * there is none. For series, a line about the seasons is added and the footer changes.
 */
import { useTranslation } from 'react-i18next';
import { stripCatalogDisplayPrefix } from '../../core/displayText/stripCatalogDisplayPrefix';
import { useIPTVProfiles } from '../../state';
import { TvPreviewPanel } from '../../tv/kit';
import { getPosterUri } from '../../tv/lists/getPosterUri';
import type { PosterTitle } from './posterEntries';
import { POSTER_KINDS, type PosterKind } from './posterKinds';

interface PosterPreviewProps {
  kind: PosterKind;
  categoryTitle?: string;
  title?: PosterTitle;
  seasonCount: number;
}

/** More of the title that the focus rests on. */
export function PosterPreview({ kind, categoryTitle, title, seasonCount }: PosterPreviewProps) {
  const { t } = useTranslation();
  const { isAllProvidersScope } = useIPTVProfiles();
  // Zero stands for no seasons and also for no title, as PosterTab passes 0 when nothing is
  // previewed.
  const hasSeasons = seasonCount > 0;
  const ofSeries = {
    meta: hasSeasons ? t('tv.seasonsCount', { count: seasonCount }) : t('series.noSeasonsTitle'),
    footer: t(hasSeasons ? 'tv.openSeasonsHint' : 'series.noSeasonsHint'),
  };
  // The spread comes last so that a series replaces the footer set above it and adds meta; for a
  // film it spreads false, which adds nothing.
  return (
    <TvPreviewPanel
      description={title?.description?.trim()}
      eyebrow={categoryTitle ?? t('tv.unknownCategory')}
      footer={t('tv.openDetailsHint')}
      imageResizeMode="contain"
      imageUri={getPosterUri(title?.cover)}
      providerName={isAllProvidersScope ? title?.providerName : undefined}
      title={title ? stripCatalogDisplayPrefix(title.name) : t(POSTER_KINDS[kind].nothingSelected)}
      {...(kind === 'series' && ofSeries)}
    />
  );
}
