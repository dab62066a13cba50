import type { TFunction } from 'i18next';
import { formatNumber } from '../../core/i18n/formatNumber';
import type { TranslationKey } from '../../core/i18n/resources';
import { translationService } from '../../core/i18n/translationService';
import type { LibraryLoadStatus } from '../../providers/libraryLoadStatus';

export function getLibraryLoadPhaseKey(phase: LibraryLoadStatus['phase']): TranslationKey {
  if (phase === 'epg') return 'libraryLoad.epg';
  return phase === 'applying' ? 'libraryLoad.applying' : 'libraryLoad.playlist';
}

/** What the load itself says, else how much it has found; nothing before that. */
export function getLibraryLoadDetail(status: LibraryLoadStatus, t: TFunction): string | null {
  const { phase, detailKey, detailParams, counts } = status;
  // A load begins by naming its phase, which stands above already.
  if (detailKey && detailKey !== getLibraryLoadPhaseKey(phase))
    return t(detailKey, withOwnUnits(detailParams, t));
  const hasCounts = counts.channels > 0 || counts.movies > 0 || counts.series > 0;
  return hasCounts ? t('libraryLoad.counts', { ...counts }) : null;
}

const SIZE = /^(\d+)(\.\d)? ([KMG]?B)$/;

/** Loads tell sizes as "6.7 MB", in every language. */
const withOwnUnits = (params: LibraryLoadStatus['detailParams'], t: TFunction) =>
  Object.fromEntries(
    Object.entries(params ?? {}).map(([name, value]) => {
      const [, whole = '', decimals = '', unit] = SIZE.exec(String(value)) ?? [];
      if (!unit) return [name, value];
      const size = formatNumber(Number(whole + decimals), translationService.language, decimals ? 1 : 0);
      return [name, `${size} ${t(`libraryLoad.unit.${unit}` as TranslationKey)}`];
    }),
  );

export const toPercent = (part: number): number => Math.min(100, Math.max(0, Math.round(part * 100)));
