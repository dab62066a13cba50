import type { TFunction } from 'i18next';
import { formatNumber } from '../../core/i18n/formatNumber';
import { translationService } from '../../core/i18n/translationService';
import type { TrackPanelOption } from '../overlays/TrackPanel';
import type { TimingOffsets } from '../surface/VideoPlayerProps';
import type { PlaybackTrack } from '../tracks/PlaybackTrackGroups';

export const PLAYBACK_RATES = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 1.75, 2, 3, 4];

const TIMING_STEPS = {
  'audio-earlier': { kind: 'audioDelayMs', step: -100 },
  'audio-later': { kind: 'audioDelayMs', step: 100 },
  'audio-reset': { kind: 'audioDelayMs', step: null },
  'subtitle-earlier': { kind: 'subtitleDelayMs', step: -100 },
  'subtitle-later': { kind: 'subtitleDelayMs', step: 100 },
  'subtitle-reset': { kind: 'subtitleDelayMs', step: null },
} as const satisfies Record<string, { kind: keyof TimingOffsets; step: number | null }>;

type TimingAction = keyof typeof TIMING_STEPS;

/** Tracks with the same one look alike, and are told apart by their number. */
const normalizedTrackLabel = ({ label, language = '' }: PlaybackTrack) =>
  `${label.trim().toLocaleLowerCase()}|${language.trim().toLocaleLowerCase()}`;

/** One option for each track, after the one for none where that has a label. */
export function buildTrackPanelOptions(input: {
  tracks: readonly PlaybackTrack[];
  selectedStableKey: string | null;
  offLabel?: string;
}): TrackPanelOption[] {
  const { tracks, selectedStableKey, offLabel } = input;
  const looks = tracks.map(normalizedTrackLabel);
  const options = tracks.map((track, index): TrackPanelOption => {
    const alike = looks.flatMap((look, place) => (look === looks[index] ? [place] : []));
    const details = [track.language?.trim(), alike.length > 1 && `#${alike.indexOf(index) + 1}`];
    return {
      id: track.id,
      label: track.label,
      secondaryLabel: details.filter(Boolean).join(' · '),
      selected: track.stableKey === selectedStableKey,
      track,
    };
  });
  if (offLabel === undefined) return options;
  return [{ id: null, label: offLabel, selected: selectedStableKey === null }, ...options];
}

export function buildSelectedTrackQuickLabel(
  tracks: readonly PlaybackTrack[],
  selectedStableKey: string | null,
  fallbackLabel: string,
): string {
  const selected = buildTrackPanelOptions({ tracks, selectedStableKey }).find((option) => option.selected);
  if (!selected) return fallbackLabel;
  return [selected.label, selected.secondaryLabel].filter(Boolean).join(' · ');
}

export const playbackRateLabel = (rate: number) => `${formatNumber(rate, translationService.language)}×`;

export const buildRateOptions = (playbackRate: number): TrackPanelOption[] =>
  PLAYBACK_RATES.map((rate) => ({
    id: rate,
    label: playbackRateLabel(rate),
    selected: rate === playbackRate,
  }));

export function buildTimingOptions(
  t: TFunction,
  offsets: TimingOffsets,
  hasTextTracks: boolean,
): TrackPanelOption[] {
  const actions = Object.keys(TIMING_STEPS) as TimingAction[];
  return actions
    .filter((action) => hasTextTracks || TIMING_STEPS[action].kind === 'audioDelayMs')
    .map((action) => {
      const offset = offsets[TIMING_STEPS[action].kind];
      return {
        id: action,
        label: t(`playerTiming.${action}`),
        secondaryLabel: `${offset > 0 ? '+' : ''}${offset} ms`,
        selected: false,
      };
    });
}

/** What an option of the panel does to the offsets; undefined for an id that is none of its own. */
export function getTimingStep(id: unknown) {
  return typeof id === 'string' && Object.hasOwn(TIMING_STEPS, id)
    ? TIMING_STEPS[id as TimingAction]
    : undefined;
}
