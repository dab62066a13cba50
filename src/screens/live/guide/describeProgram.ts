import type { TFunction } from 'i18next';
import { formatTimeOfDay } from '../../../core/timing/formatTimeOfDay';
import { normalizeDisplayText } from '../../../library/displayText/normalizeDisplayText';
import type { EpgProgram } from '../../../library/epgTypes';

/** For those who hear the guide. */
export function describeProgram({ title, start, end }: EpgProgram, t: TFunction): string {
  const times = t('a11y.fromToTime', { from: formatTimeOfDay(start), to: formatTimeOfDay(end) });
  return `${normalizeDisplayText(title ?? '')}, ${times}`;
}
