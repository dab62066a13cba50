import type { TFunction } from 'i18next';
import { normalizeDisplayText } from '../../../core/displayText/normalizeDisplayText';
import { formatTimeOfDay } from '../../../core/timing/formatTimeOfDay';
import type { EpgProgramPlaybackState } from '../../../library/epgTimeline/programState';
import type { EpgProgram } from '../../../library/epgTypes';

interface Description {
  accessibilityLabel: string;
  accessibilityHint?: string;
}

/** For those who hear the guide. */
export function describeProgram(
  { title, start, end }: EpgProgram,
  { isNow, isCatchupAvailable }: Pick<EpgProgramPlaybackState, 'isNow' | 'isCatchupAvailable'>,
  t: TFunction,
): Description {
  const times = t('a11y.fromToTime', { from: formatTimeOfDay(start), to: formatTimeOfDay(end) });
  const program = `${normalizeDisplayText(title ?? '')}, ${times}`;
  if (isNow) {
    return {
      accessibilityLabel: `${program}, ${t('a11y.liveNow')}`,
      accessibilityHint: t('a11y.playChannelHint'),
    };
  }
  if (!isCatchupAvailable) return { accessibilityLabel: program };
  return {
    accessibilityLabel: `${program}, ${t('a11y.availableForCatchup')}`,
    accessibilityHint: t('a11y.playCatchupHint'),
  };
}

export function describeChannel(
  { name, isFavorite, isPlaying }: { name: string; isFavorite: boolean; isPlaying: boolean },
  t: TFunction,
): Description {
  const facts = [isFavorite && t('a11y.favorite'), isPlaying && t('a11y.currentlyPlaying')].filter(Boolean);
  return {
    accessibilityLabel: [`${t('a11y.channelPrefix')}: ${name}`, ...facts].join(', '),
    accessibilityHint: t('a11y.openActionsHint'),
  };
}
