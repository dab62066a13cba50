import type { Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { LongWait } from '../../core/waiting/LongWait';
import { useIPTVAppState } from '../../state';
import type { TvEmptySceneHandle } from '../../tv/frames/TvEmptyScene';
import { TvEmptyScene, TvLoadingSkeletonScene } from '../../tv/kit';
import { POSTER_KINDS, type PosterKind } from './posterKinds';

interface NoPostersProps {
  ref?: Ref<TvEmptySceneHandle>;
  kind: PosterKind;
  isReading: boolean;
  /** Where there is nothing else for the remote. */
  onBack?(): void;
}

/** In place of the posters. By itself: a load reports its progress many times a second. */
export function NoPosters({ ref, kind, isReading, onBack }: NoPostersProps) {
  const { t } = useTranslation();
  const { isLoading } = useIPTVAppState();
  if (isReading || isLoading) {
    return (
      <LongWait>
        <TvLoadingSkeletonScene rows={6} />
      </LongWait>
    );
  }
  const { icon, nothingThere } = POSTER_KINDS[kind];
  return (
    <TvEmptyScene
      ref={ref}
      actionLabel={isTV && onBack ? t('back') : undefined}
      icon={icon}
      onAction={onBack}
      title={t(nothingThere)}
    />
  );
}
