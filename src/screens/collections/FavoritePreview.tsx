import { useTranslation } from 'react-i18next';
import { useLiveProgram } from '../../browse/LivePrograms';
import { formatTimeOfDay } from '../../core/timing/formatTimeOfDay';
import type { FavoriteItem } from '../../library/collectionTypes';
import { TvPreviewPanel } from '../../tv/kit';
import { getPosterUri } from '../../tv/lists/getPosterUri';

/** More of the favourite that has the focus. */
export function FavoritePreview({ favorite }: { favorite?: FavoriteItem }) {
  const { t } = useTranslation();
  const program = useLiveProgram(favorite?.libraryKey ?? '');
  const isLive = favorite?.type === 'live';
  const { currentProgram: current, nextProgram: next } = program ?? {};
  const times = current && `${formatTimeOfDay(current.start)} - ${formatTimeOfDay(current.end)}`;
  return (
    <TvPreviewPanel
      description={program?.currentTitle ?? undefined}
      eyebrow={t(favorite?.type ?? 'favorites')}
      footer={
        next
          ? `${t('focusPreviewNext')}: ${formatTimeOfDay(next.start)} - ${program?.nextTitle ?? ''}`
          : t('tv.openDetailsHint')
      }
      imageResizeMode={isLive ? 'contain' : 'cover'}
      imageUri={getPosterUri(favorite?.icon)}
      isChannelLogo={isLive}
      meta={times ? `${t('nowPlaying')} · ${times}` : favorite?.providerName}
      progress={program?.progressPercent}
      providerName={favorite?.providerName}
      title={favorite?.name ?? t('favorites')}
    />
  );
}
