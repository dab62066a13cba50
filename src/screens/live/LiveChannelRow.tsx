import { createContext, memo, useContext } from 'react';
import { useTranslation } from 'react-i18next';
import { useNoGuideText } from '../../browse/useNoGuideText';
import { isAndroidTV, isAppleTV, isTV } from '../../core/device/runtimePlatform';
import { normalizeDisplayText } from '../../core/displayText/normalizeDisplayText';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { colors } from '../../core/theme/colors';
import { radii, spacing } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { formatTimeOfDay } from '../../core/timing/formatTimeOfDay';
import type { EpgProgram } from '../../library/epgTypes';
import { TvFocusableSurface } from '../../tv/kit';
import { OptionalText } from '../../tv/tiles/OptionalText';
import { ProgressTrack } from '../../tv/tiles/ProgressTrack';
import { useFocusFlag } from '../../tv/tiles/useFocusFlag';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { MaterialIcon, StyleSheet, Text, type TvElement, View } from '../../ui/ui';
import { ChannelLogo } from './ChannelLogo';
import type { ChannelListDensityMetrics } from './channelListDensityMetrics';

/** What the rows share. It never changes, so that no row is drawn again for it. */
export interface LiveRowHost {
  getRefCallback(channelId: string): (element: TvElement | null) => void;
  onChannelPress(channelId: string): void;
  onChannelLongPress(channelId: string): void;
  onProgramPress(channelId: string, program: EpgProgram): void;
  /** Left of the guide's channels. */
  openCategories(): void;
}

export const LiveRowHostContext = createContext<LiveRowHost | null>(null);

/** Plain values only: a row is drawn again when one of them is another one. */
export interface LiveChannelRowProps {
  id: string;
  name: string;
  logo?: string;
  providerName?: string;
  isAdult: boolean;
  number: number;
  isPlaying: boolean;
  isFavorite: boolean;
  hasCatchup: boolean;
  programTitle?: string;
  programStart?: number;
  programEnd?: number;
  progressPercent?: number;
  metrics: ChannelListDensityMetrics;
}

/** The outlines of two rows may touch, not cover each other. */
const ROW_GAP = 4;

export const LiveChannelRow = memo(function LiveChannelRow(props: LiveChannelRowProps) {
  const { id, name, number, isPlaying, metrics } = props;
  const host = useContext(LiveRowHostContext) as LiveRowHost;
  const { t } = useTranslation();
  const { accent, accentSoft } = useTheme();
  const { typography } = useTvPlatformMetrics();
  const { focused, ...focus } = useFocusFlag({});
  const isLit = focused || isPlaying;
  const title = normalizeDisplayText(props.programTitle ?? '');
  // A phone has no line of its own for it.
  const provider = (
    <OptionalText numberOfLines={1} style={[styles.provider, isTV && textSize(typography.meta)]}>
      {props.providerName}
    </OptionalText>
  );
  return (
    <TvFocusableSurface
      ref={host.getRefCallback(id)}
      accessibilityHint={t('a11y.openActionsHint')}
      accessibilityLabel={name}
      accessibilityState={{ selected: isPlaying }}
      authoritativeFocus
      focused={focused}
      lowCost
      motion="none"
      {...focus}
      onLongPress={() => host.onChannelLongPress(id)}
      onPress={() => host.onChannelPress(id)}
      style={[
        styles.row,
        { height: metrics.channelRowHeight - ROW_GAP, paddingVertical: metrics.channelPaddingVertical },
        isLit && { backgroundColor: accentSoft },
      ]}
      variant="row"
    >
      {isLit && <View style={[styles.edge, { backgroundColor: accent }]} />}
      <Text
        numberOfLines={1}
        style={[
          styles.number,
          isTV && styles.tvNumber,
          isTV && textSize(typography.meta + 2),
          focused && { color: accent },
        ]}
      >
        {number}
      </Text>
      <View>
        <ChannelLogo height={metrics.logoHeight} name={name} url={props.logo} width={metrics.logoWidth} />
        {props.hasCatchup && (
          <View style={[styles.catchup, { backgroundColor: accent }]}>
            <MaterialIcon color={colors.bg} name="replay" size={isTV ? 10 : 8} />
          </View>
        )}
      </View>
      <View style={isTV ? styles.tvTexts : styles.texts}>
        <View style={styles.names}>
          <View style={styles.nameLine}>
            <Text
              numberOfLines={isTV || title ? 1 : 2}
              style={[styles.name, isTV && textSize(typography.bodyLarge + 1), focused && styles.lit]}
            >
              {name}
            </Text>
            {isPlaying && <MaterialIcon color={accent} name="play-arrow" size={isTV ? 18 : 14} />}
            {isPlaying && !isAndroidTV && (
              <Text style={[styles.playing, { color: accent }]}>{t('live')}</Text>
            )}
            {props.isFavorite && <MaterialIcon color={accent} name="favorite" size={isTV ? 14 : 12} />}
            {props.isAdult && (
              <MaterialIcon color={colors.danger} name="visibility-off" size={isTV ? 14 : 12} />
            )}
            {!isTV && props.providerName && <View style={styles.rest}>{provider}</View>}
          </View>
          {isTV && provider}
        </View>
        <Programme {...props} isLit={isLit} title={title} />
      </View>
    </TvFocusableSurface>
  );
});

function NoProgramme({ id }: { id: string }) {
  const { typography } = useTvPlatformMetrics();
  return (
    <Text
      numberOfLines={1}
      style={[isTV ? styles.tvProgramme : null, styles.missing, isTV && textSize(typography.caption + 1)]}
    >
      {useNoGuideText(id)}
    </Text>
  );
}

function Programme({ title, isLit, ...props }: LiveChannelRowProps & { title: string; isLit: boolean }) {
  const { typography } = useTvPlatformMetrics();
  const { programStart, programEnd, progressPercent = 0 } = props;
  if (programStart === undefined || programEnd === undefined) {
    return <NoProgramme id={props.id} />;
  }
  return (
    <View style={isTV && styles.tvProgramme}>
      <Text
        numberOfLines={1}
        style={[styles.title, isTV && textSize(typography.caption + 2), isLit && styles.lit]}
      >
        {title}
      </Text>
      <View style={!isTV && styles.timeLine}>
        <Text numberOfLines={1} style={[styles.time, isTV && textSize(typography.caption)]}>
          {`${formatTimeOfDay(programStart)} - ${formatTimeOfDay(programEnd)}`}
        </Text>
        <ProgressTrack progress={progressPercent} style={isTV ? styles.tvProgress : styles.progress} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.sm,
    borderRadius: radii.sm,
    backgroundColor: settingsPalette.surface,
  },
  edge: { position: 'absolute', left: 0, top: '20%', bottom: '20%', width: 3, borderRadius: 2 },
  number: {
    width: 34,
    color: settingsPalette.textMuted,
    fontSize: 12,
    lineHeight: 16,
    fontWeight: '700',
    textAlign: 'right',
    fontVariant: ['tabular-nums'],
  },
  tvNumber: { width: 46 },
  catchup: {
    position: 'absolute',
    right: -5,
    bottom: -5,
    width: 14,
    height: 14,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 7,
  },
  texts: { flex: 1, minWidth: 0 },
  tvTexts: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: spacing.lg },
  names: { flexGrow: 1, flexShrink: 1, flexBasis: 'auto', minWidth: 0 },
  nameLine: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
  name: {
    flexShrink: 1,
    // By touch no row has the focus, and none would have a bright name.
    color: isTV ? settingsPalette.textSecondary : settingsPalette.text,
    fontSize: 14,
    lineHeight: 18,
    fontWeight: '700',
  },
  lit: { color: settingsPalette.text },
  playing: { fontSize: 11, lineHeight: 14, fontWeight: '700', textTransform: 'uppercase' },
  /** What the name leaves: "Sport 1" and "Sport 2" must be told apart. */
  rest: { flex: 1, minWidth: 40, maxWidth: 120 },
  provider: {
    alignSelf: 'flex-start',
    maxWidth: isTV ? 220 : '100%',
    marginTop: isTV ? 2 : 0,
    paddingHorizontal: spacing.xs + 2,
    borderRadius: radii.pill,
    backgroundColor: colors.overlayControlSoft,
    color: settingsPalette.textMuted,
    fontSize: 11,
    lineHeight: 14,
    fontWeight: '700',
    textTransform: 'uppercase',
  },
  tvProgramme: { width: '46%', flexShrink: 0 },
  title: { color: settingsPalette.textMuted, fontSize: 13, lineHeight: 16, fontWeight: '600' },
  missing: { color: settingsPalette.textMuted, fontSize: 13, lineHeight: 16, fontStyle: 'italic' },
  time: { color: settingsPalette.textMuted, fontSize: 12, lineHeight: 14, fontVariant: ['tabular-nums'] },
  timeLine: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  progress: { flex: 1, maxWidth: 200, height: 3 },
  tvProgress: {
    ...(isAppleTV ? { maxWidth: 320, height: 4 } : { maxWidth: 280, height: 3 }),
    marginTop: spacing.xs,
  },
});
