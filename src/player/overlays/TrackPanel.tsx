import { useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isAppleTV, isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { focus, radii, shadows, spacing } from '../../core/theme/designTokens';
import { playerLayout } from '../../core/theme/layoutTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { TvFocusableSurface } from '../../tv/kit';
import { TVTouchableOpacity } from '../../tv/tiles/TVTouchableOpacity';
import {
  FixedList,
  MaterialIcon,
  ScrollView,
  type ScrollViewElement,
  StyleSheet,
  Text,
  TVFocusGuideView,
  View,
} from '../../ui/ui';
import type { PlaybackTrack } from '../tracks/PlaybackTrackGroups';
import { PlayerActionButton } from './PlayerActionButton';
import { overlayLayers } from './playerLayers';

export type TrackPanelMode = 'audio' | 'text' | 'player' | 'rate' | 'timing' | 'chapters';

export interface TrackPanelOption {
  /** null is no subtitles at all. */
  id: string | number | null;
  label: string;
  secondaryLabel?: string;
  selected: boolean;
  /** Of the modes that choose one. */
  track?: PlaybackTrack;
}

export interface TrackPanelProps {
  mode: TrackPanelMode;
  /** Of every mode but the chapters, which are as many as `chapterCount` says. */
  options: readonly TrackPanelOption[];
  chapterCount?: number;
  /** -1 for none. */
  currentChapter?: number;
  /** On a television the panel is in the middle and ends here; on phones it lies above this. */
  bottom: number;
  mobileMaxHeight: number;
  /** Phones: how far from the edges, and whether it keeps to the right one. */
  sideOffsets: { left: number; right: number };
  hasSideActionRail: boolean;
  onSelect(option: TrackPanelOption): void;
  onClose(): void;
}

const TITLES = {
  audio: 'playerAudioTracks',
  text: 'playerSubtitleTracks',
  player: 'playerSettings',
  rate: 'playerPlaybackSpeed',
  timing: 'playerTiming.title',
  chapters: 'playerChapters',
} as const;

const { mobile, androidTV, tvOS } = playerLayout.trackOptionMinHeight;
const TV_ROW_HEIGHT = isAppleTV ? tvOS : androidTV;
const ROW_HEIGHT = isTV ? TV_ROW_HEIGHT : mobile;
const ROW_GAP = isTV ? spacing.xs : spacing.sm;
const LIST_PADDING = isTV ? focus.ringWidth + 2 : 0;
/** Beyond them, rows are made on demand. */
const MOST_PLAIN_CHAPTERS = 10;
const TRAPS = { trapFocusUp: true, trapFocusDown: true, trapFocusLeft: true, trapFocusRight: true };

/** The choices behind an action. It stays open until the session closes it; mount a new one for another mode. */
export function TrackPanel(props: TrackPanelProps) {
  const { mode, chapterCount = 0, currentChapter = -1, onSelect, onClose } = props;
  const { t } = useTranslation();
  const { accent } = useTheme();
  const hasLongList = mode === 'chapters' && chapterCount > MOST_PLAIN_CHAPTERS;
  const chapterAt = useCallback(
    (index: number): TrackPanelOption => ({
      id: index,
      label: t('playerChapter', { number: index + 1 }),
      selected: index === currentChapter,
    }),
    [t, currentChapter],
  );
  const plainChapters = hasLongList ? 0 : chapterCount;
  const options =
    mode === 'chapters'
      ? Array.from({ length: plainChapters }, (_, index) => chapterAt(index))
      : props.options;
  const initialIndex = Math.max(
    0,
    mode === 'chapters' ? currentChapter : options.findIndex(({ selected }) => selected),
  );

  // The selected row takes the focus until people have moved it.
  const [preferredIndex, setPreferredIndex] = useState<number | null>(initialIndex);
  const [firstIndex] = useState(initialIndex);
  useEffect(() => {
    if (mode !== 'chapters') setPreferredIndex(initialIndex);
  }, [mode, initialIndex]);
  const scroller = useRef<ScrollViewElement>(null);
  // What comes before the selected one tells people that the list begins further up.
  const firstShown = mode === 'chapters' ? firstIndex : firstIndex - 1;
  useEffect(() => {
    const y = LIST_PADDING + firstShown * (ROW_HEIGHT + ROW_GAP);
    if (firstShown > 0) scroller.current?.scrollTo({ y, animated: false });
  }, [firstShown]);

  const renderRow = useCallback(
    ({ item, index }: { item: TrackPanelOption; index: number }) => (
      <PanelRow
        key={String(item.id ?? 'off')}
        hasTVPreferredFocus={index === preferredIndex}
        onFocus={() => setPreferredIndex(null)}
        onPress={() => onSelect(item)}
        option={item}
      />
    ),
    [preferredIndex, onSelect],
  );
  return (
    <View pointerEvents="box-none" style={[styles.frame, frameOf(props)]}>
      <TVFocusGuideView
        autoFocus
        {...TRAPS}
        style={[
          styles.panel,
          isTV ? styles.onTv : { maxHeight: props.mobileMaxHeight, borderColor: accent },
          !isTV && (props.hasSideActionRail ? styles.rail : styles.sheet),
        ]}
        testID={`track-panel-${mode}`}
      >
        <View style={styles.header}>
          <Text numberOfLines={1} style={styles.title}>
            {t(TITLES[mode])}
          </Text>
          <PlayerActionButton
            accessibilityLabel={t('close')}
            iconName="close"
            iconSize={22}
            onPress={onClose}
            style={styles.close}
          />
        </View>
        {hasLongList ? (
          <FixedList
            contentContainerStyle={styles.rows}
            getItem={chapterAt}
            initialScrollIndex={firstIndex}
            itemCount={chapterCount}
            itemLength={ROW_HEIGHT + ROW_GAP}
            renderItem={renderRow}
            style={styles.longList}
          />
        ) : (
          <ScrollView ref={scroller} contentContainerStyle={styles.rows} style={styles.list}>
            {options.map((item, index) => renderRow({ item, index }))}
          </ScrollView>
        )}
      </TVFocusGuideView>
    </View>
  );
}

interface PanelRowProps {
  option: TrackPanelOption;
  hasTVPreferredFocus: boolean;
  onFocus(): void;
  onPress(): void;
}

function PanelRow({ option, hasTVPreferredFocus, onFocus, onPress }: PanelRowProps) {
  const { accent } = useTheme();
  const { label, secondaryLabel, selected } = option;
  const content = (
    <>
      <View style={styles.texts}>
        <Text numberOfLines={1} style={styles.label}>
          {label}
        </Text>
        {secondaryLabel ? (
          <Text numberOfLines={1} style={styles.secondary}>
            {secondaryLabel}
          </Text>
        ) : null}
      </View>
      {selected && <MaterialIcon color={accent} name="check" size={20} />}
    </>
  );
  if (!isTV) {
    return (
      <TVTouchableOpacity
        accessibilityLabel={label}
        accessibilityRole="button"
        accessibilityState={{ selected }}
        onPress={onPress}
        style={[styles.row, selected && { borderColor: accent }]}
      >
        {content}
      </TVTouchableOpacity>
    );
  }
  return (
    <TvFocusableSurface
      accessibilityLabel={secondaryLabel ? `${label}, ${secondaryLabel}` : label}
      accessibilityState={{ selected }}
      hasTVPreferredFocus={hasTVPreferredFocus}
      lowCost
      onFocus={onFocus}
      onPress={onPress}
      selected={selected}
      style={styles.row}
      variant="overlayAction"
    >
      {content}
    </TvFocusableSurface>
  );
}

function frameOf({ bottom, hasSideActionRail, sideOffsets: { left, right } }: TrackPanelProps) {
  if (isTV) return { top: 78, bottom, left: 0, right: 0 };
  return hasSideActionRail ? { bottom, right } : { bottom, left, right };
}

const styles = StyleSheet.create({
  frame: {
    position: 'absolute',
    zIndex: overlayLayers.trackPanel,
    alignItems: 'center',
    justifyContent: 'center',
  },
  panel: {
    padding: spacing.md,
    borderWidth: 1,
    borderRadius: radii.lg,
    backgroundColor: colors.overlayPanelStrong,
    ...shadows.modal,
  },
  onTv: { width: 360, maxHeight: '100%', borderColor: colors.overlayBorder },
  rail: { width: 360 },
  sheet: { width: '100%', minWidth: 240, maxWidth: 520 },
  header: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, marginBottom: spacing.sm },
  title: {
    flex: 1,
    paddingLeft: spacing.sm,
    color: colors.overlayText,
    fontSize: 18,
    lineHeight: 24,
    fontWeight: '800',
  },
  close: { width: 44, height: 44, minHeight: 44, padding: 0, borderRadius: radii.pill },
  // A row that is scrolled to keeps its focus ring whole.
  list: { flexGrow: 0, maxHeight: isTV ? 300 : 260, scrollPadding: LIST_PADDING },
  longList: { flexGrow: 0, height: isTV ? 300 : 260, scrollPadding: LIST_PADDING },
  rows: { gap: ROW_GAP, padding: LIST_PADDING, paddingBottom: isTV ? spacing.sm : spacing.xs },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    width: '100%',
    height: ROW_HEIGHT,
    minHeight: ROW_HEIGHT,
    paddingHorizontal: spacing.md,
    paddingVertical: 0,
    borderWidth: isTV ? 0 : 1,
    borderColor: colors.overlayBorder,
    borderRadius: radii.md,
  },
  texts: { flex: 1, minWidth: 0 },
  label: { color: colors.overlayText, fontSize: 15, lineHeight: 20, fontWeight: '700' },
  secondary: { color: colors.overlayTextSoft, fontSize: 12, lineHeight: 16 },
});
