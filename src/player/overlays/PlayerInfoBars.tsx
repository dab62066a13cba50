import { useTranslation } from 'react-i18next';
import { channelLogo } from '../../core/brand/pictures';
import { isTV } from '../../core/device/runtimePlatform';
import { normalizeDisplayText } from '../../core/displayText/normalizeDisplayText';
import { colors } from '../../core/theme/colors';
import { spacing } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { getPlaybackEndTimeMs } from '../../core/timing/clockMinute';
import { formatTimeOfDay } from '../../core/timing/formatTimeOfDay';
import type { EpgProgram } from '../../library/epgTypes';
import type { LibraryChannel } from '../../library/libraryTypes';
import { AppImage } from '../../tv/tiles/AppImage';
import { senderLogoStyle } from '../../tv/tiles/senderLogoStyle';
import { StyleSheet, Text, View } from '../../ui/ui';
import type { PlaybackProgress } from '../media/PlaybackProgress';
import { formatPlayerDuration } from '../watch/playbackTexts';
import { PlayerSeekBarTV, type PlayerSeekBarTVProps } from './PlayerSeekBarTV';
import { SeekProgressRow, type SeekProgressRowProps } from './SeekProgressRow';
import { usePlayerWallClock } from './usePlayerWallClock';

type SeekBarEvents = Pick<
  PlayerSeekBarTVProps,
  'onFocus' | 'onBlur' | 'onCommit' | 'onNodeChange' | 'onStep'
>;

export interface PlayerInfoBarsProps
  extends Pick<SeekProgressRowProps, 'onSeekBarTouch' | 'onTimelineLabelLayout'> {
  /** Null for films, episodes and unknown streams. */
  currentChannel: LibraryChannel | null;
  currentProgram: EpgProgram | null;
  nextProgram: EpgProgram | null;
  /** In the place of a programme. */
  noGuideText: string;
  playbackTitle: string;
  playbackProgress: PlaybackProgress;
  playbackRate: number;
  pendingSeekTime: number | undefined;
  /** How far the stream is, and how far the programme. */
  playbackPercent: number;
  progressPercent: number;
  metadataItems: readonly string[];
  canSeek: boolean;
  height: number;
  bottomInset: number;
  seekBar: SeekBarEvents;
  seekBarNextFocusUp: number | undefined;
}

const UNKNOWN_TIME = '--:--';

const placeInStream = ({ playbackProgress, pendingSeekTime, playbackPercent }: PlayerInfoBarsProps) => {
  const { currentTime, duration } = playbackProgress;
  return {
    current: formatPlayerDuration(currentTime),
    target: formatPlayerDuration(pendingSeekTime ?? currentTime),
    end: duration > 0 ? formatPlayerDuration(duration) : UNKNOWN_TIME,
    percent: playbackPercent,
  };
};

/** What is playing, how far it is, and what comes next. */
export function PlayerInfoBars(props: PlayerInfoBarsProps) {
  const { accent } = useTheme();
  const { currentChannel: channel, height, bottomInset } = props;
  return (
    <View
      style={[
        styles.bar,
        { minHeight: height, paddingBottom: bottomInset + spacing.md, borderTopColor: accent },
      ]}
      testID="player-info-bar"
    >
      {channel ? <ChannelFacts {...props} channel={channel} /> : <FilmFacts {...props} />}
    </View>
  );
}

function FilmFacts(props: PlayerInfoBarsProps) {
  const { t } = useTranslation();
  const { canSeek, playbackProgress, pendingSeekTime, playbackRate } = props;
  const now = usePlayerWallClock();
  const { currentTime, duration } = playbackProgress;
  const end = canSeek
    ? getPlaybackEndTimeMs(now, duration, pendingSeekTime ?? currentTime, playbackRate)
    : null;
  return (
    <View style={[styles.facts, styles.alone]}>
      <Header
        time={end === null ? formatTimeOfDay(now) : t('player.endsAt', { time: formatTimeOfDay(end) })}
        title={props.playbackTitle}
        titleLines={isTV ? 1 : 2}
      />
      <Progress {...props} {...placeInStream(props)} />
      <Metadata items={props.metadataItems} />
    </View>
  );
}

function ChannelFacts(props: PlayerInfoBarsProps & { channel: LibraryChannel }) {
  const { t } = useTranslation();
  const { channel, currentProgram, nextProgram } = props;
  const now = usePlayerWallClock();
  const times = props.canSeek
    ? placeInStream(props)
    : currentProgram && {
        current: formatTimeOfDay(currentProgram.start),
        target: formatTimeOfDay(currentProgram.start),
        end: formatTimeOfDay(currentProgram.end),
        percent: props.progressPercent,
      };
  const next = nextProgram
    ? `${formatTimeOfDay(nextProgram.start)} - ${normalizeDisplayText(nextProgram.title)}`
    : '\u2014';
  const whatIsNext = `${t('focusPreviewNext')}: ${next}`;
  return (
    <View style={styles.channel}>
      <AppImage
        contentFit="contain"
        fallbackSource={channelLogo}
        placeholder={null}
        style={[styles.logo, senderLogoStyle]}
        uri={channel.logo?.startsWith('http') ? channel.logo : undefined}
      />
      <View style={[styles.facts, styles.besideLogo]}>
        <Header time={formatTimeOfDay(now)} title={channel.name} />
        {currentProgram && times ? (
          <>
            <Text numberOfLines={1} style={styles.program}>
              {normalizeDisplayText(currentProgram.title)}
            </Text>
            <Progress {...props} {...times} />
            <Text numberOfLines={1} style={styles.detail}>
              {whatIsNext}
            </Text>
          </>
        ) : (
          <Text numberOfLines={1} style={styles.detail}>
            {nextProgram ? whatIsNext : props.noGuideText}
          </Text>
        )}
        <Metadata items={props.metadataItems} />
      </View>
    </View>
  );
}

function Header({ title, titleLines = 1, time }: { title: string; titleLines?: number; time: string }) {
  return (
    <View style={styles.header}>
      <Text numberOfLines={titleLines} style={styles.title}>
        {title}
      </Text>
      <Text numberOfLines={1} style={styles.time} testID="player-wall-clock">
        {time}
      </Text>
    </View>
  );
}

function Progress({
  current,
  target,
  end,
  percent,
  ...props
}: PlayerInfoBarsProps & { current: string; target: string; end: string; percent: number }) {
  const { canSeek, onTimelineLabelLayout } = props;
  const shared = { endLabel: end, percent, onTimelineLabelLayout };
  if (!isTV || !canSeek) {
    return (
      <SeekProgressRow
        {...shared}
        canSeek={canSeek}
        onSeekBarTouch={props.onSeekBarTouch}
        startLabel={target}
      />
    );
  }
  return (
    <PlayerSeekBarTV
      {...shared}
      {...props.seekBar}
      hasPendingTarget={props.pendingSeekTime !== undefined}
      nextFocusUp={props.seekBarNextFocusUp}
      startLabel={current}
      targetLabel={target}
    />
  );
}

function Metadata({ items }: { items: readonly string[] }) {
  return items.length === 0 ? null : (
    <Text numberOfLines={2} style={styles.metadata}>
      {items.join(' • ')}
    </Text>
  );
}

const LOGO = isTV ? 56 : 72;
const styles = StyleSheet.create({
  bar: {
    width: '100%',
    justifyContent: isTV ? 'flex-start' : 'center',
    paddingTop: isTV ? spacing.lg : spacing.md,
    paddingHorizontal: isTV ? spacing.xxl : spacing.xl,
    borderTopWidth: 2,
    backgroundColor: colors.overlayBar,
  },
  channel: { flexDirection: 'row', alignItems: 'flex-start', gap: spacing.lg },
  logo: { width: LOGO, height: LOGO },
  facts: { gap: isTV ? spacing.xs : 2 },
  alone: { gap: isTV ? spacing.sm : spacing.xs },
  besideLogo: { flex: 1, minWidth: 0 },
  header: { flexDirection: 'row', alignItems: 'baseline', gap: spacing.lg },
  title: { flex: 1, minWidth: 0, color: colors.overlayText, fontSize: 20, lineHeight: 26, fontWeight: '800' },
  time: { color: colors.overlayTextSoft, fontSize: 15, lineHeight: 20, fontWeight: '600' },
  program: { color: colors.overlayText, fontSize: 16, lineHeight: 21, fontWeight: '600' },
  detail: { color: colors.overlayTextSoft, fontSize: 14, lineHeight: 19 },
  metadata: { color: colors.overlayTextMuted, fontSize: 12, lineHeight: 16 },
});
