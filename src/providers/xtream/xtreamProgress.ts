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
