import type { TranslationKey } from '../../core/i18n/resources';
import { formatLibraryLoadByteCount } from '../formatLibraryLoadByteCount';
import type { LibraryLoadProgress } from '../libraryLoadTypes';

/** The part of the whole load's progress that a section fills. */
export interface XtreamSectionProgress {
  label: string;
  baseProgress: number;
  progressSpan: number;
}

export type EmitXtreamProgress = (
  section: XtreamSectionProgress,
  phase: 'download' | 'parse',
  fraction: number,
  bytes?: number,
  total?: number,
  items?: number,
) => void;

function chooseDetailKey(
  phase: 'download' | 'parse',
  has: { bytes: boolean; total: boolean; items: boolean },
): TranslationKey {
  if (phase === 'download')
    return has.total ? 'libraryLoad.xtreamDownloadWithTotal' : 'libraryLoad.xtreamDownload';
  if (!has.items) return has.total ? 'libraryLoad.xtreamParseBytesWithTotal' : 'libraryLoad.xtreamParseBytes';
  if (has.total) return 'libraryLoad.xtreamParseWithTotal';
  return has.bytes ? 'libraryLoad.xtreamParse' : 'libraryLoad.xtreamParseItems';
}

const isSize = (value: number | undefined): value is number =>
  Number.isFinite(value) && (value as number) > 0;

export function createXtreamProgressEmitter(
  onProgress: ((progress: LibraryLoadProgress) => void) | undefined,
): EmitXtreamProgress {
  return (section, phase, fraction, bytes, total, items) => {
    if (!onProgress) return;
    const has = { bytes: isSize(bytes), total: isSize(total), items: items !== undefined };
    const stepProgress = Number.isFinite(fraction) ? Math.min(1, Math.max(0, fraction)) : 0;
    onProgress({
      progress: section.baseProgress + section.progressSpan * stepProgress,
      stepProgress,
      detailKey: chooseDetailKey(phase, has),
      detailParams: {
        section: section.label,
        ...((has.bytes || has.total || !has.items) && { bytes: formatLibraryLoadByteCount(bytes ?? 0) }),
        ...(isSize(total) && { total: formatLibraryLoadByteCount(total) }),
        ...(items !== undefined && { items }),
      },
    });
  };
}
