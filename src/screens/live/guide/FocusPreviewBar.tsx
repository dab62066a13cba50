import { useContext, useMemo, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../../core/device/runtimePlatform';
import { normalizeDisplayText } from '../../../core/displayText/normalizeDisplayText';
import type { PublishedValue } from '../../../core/publishedValue';
import { settingsPalette } from '../../../core/settings/settingsPalette';
import { colors } from '../../../core/theme/colors';
import { radii, spacing } from '../../../core/theme/designTokens';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { formatTimeOfDay } from '../../../core/timing/formatTimeOfDay';
import { findCurrentAndNextPrograms, findNextProgramIndex } from '../../../epg/nowNext/currentProgram';
import { resolveChannelListFocusedChannelId } from '../../../library/channelList/channelListDecisions';
import { getEpgProgramsForChannel } from '../../../library/epgLookup/epgLookupKeys';
import type { EpgProgram, EpgRecord } from '../../../library/epgTypes';
import { useIPTVEpgLibrary, useIPTVGuide, useIPTVPlayback } from '../../../state';
import { MaterialIcon, StyleSheet, Text, View } from '../../../ui/ui';
import { ChannelLogo } from '../ChannelLogo';
import type { LiveChannel } from '../LiveChannelList';
import { GuideLoadContext, useGuide } from './guideContext';

interface FocusPreviewBarProps {
  channels: readonly LiveChannel[];
  records: EpgRecord;
  nowMs: number;
  focusedChannelId: PublishedValue<string | null>;
  favoriteKeys: ReadonlySet<string>;
}

/** What the blocks have no room for: the programme that the remote is on, and what comes next on its channel. */
export function FocusPreviewBar(props: FocusPreviewBarProps) {
  const { channels, records, nowMs, focusedChannelId, favoriteKeys } = props;
  const { view, sizes } = useGuide();
  const { accent } = useTheme();
  const { t } = useTranslation();
  const isGuideLoading = useContext(GuideLoadContext);
  const { hasCatchup } = useIPTVGuide();
  const { epg: nowAndNext } = useIPTVEpgLibrary();
  const playingId = useIPTVPlayback().currentStream?.id;
  const currentFocusedChannelId = useSyncExternalStore(focusedChannelId.subscribe, focusedChannelId.get);
  useSyncExternalStore(view.cursorMs.subscribe, view.cursorMs.get);
  const channelIds = useMemo(() => channels.map(({ id }) => id), [channels]);
  const channelId = resolveChannelListFocusedChannelId({
    channelIds,
    // What plays in the small player counts only until people have chosen a row.
    currentStreamId: currentFocusedChannelId ? null : playingId,
    currentFocusedChannelId,
  });
  const channel = useMemo(() => channels.find(({ id }) => id === channelId), [channels, channelId]);
  if (!channel) return null;

  const programs = getEpgProgramsForChannel(records, channel);
  const known = getEpgProgramsForChannel(nowAndNext, channel);
  // The programmes near the view may be those of another day.
  const { currentProgram, nextProgram } = findCurrentAndNextPrograms(
    known.length > 0 ? known : programs,
    nowMs,
  );
  // A finger moves the timeline, but nothing that this bar could follow.
  const atRemote = isTV && currentFocusedChannelId ? view.programAtCursor(programs) : undefined;
  const isElsewhere = atRemote && !(atRemote.start <= nowMs && nowMs < atRemote.end);
  const shown = atRemote ?? currentProgram;
  const next = isElsewhere ? programs[findNextProgramIndex(programs, atRemote.start)] : nextProgram;
  const isPlaying = channel.id === playingId;
  const isFavorite = favoriteKeys.has(channel.libraryKey);
  return (
    <View style={[styles.bar, { minHeight: sizes.previewHeight }]}>
      <View style={[styles.channel, { width: sizes.channelWidth }]}>
        <ChannelLogo {...sizes.previewLogo} name={channel.name} url={channel.logo} />
        <View style={styles.texts}>
          <Text numberOfLines={1} style={[styles.name, sizes.label]}>
            {channel.name}
          </Text>
          <View style={styles.flags}>
            {isPlaying && <MaterialIcon color={accent} name="play-arrow" size={12} />}
            {isFavorite && <MaterialIcon color={accent} name="favorite" size={12} />}
            {hasCatchup(channel) && <MaterialIcon color={colors.success} name="history" size={12} />}
          </View>
        </View>
      </View>
      <View style={styles.programs}>
        <Text numberOfLines={1} style={[styles.shown, sizes.label]}>
          {shown ? describe(shown) : t(isGuideLoading ? 'epgLoading' : 'focusPreviewNoEpg')}
        </Text>
        <Text numberOfLines={1} style={[styles.next, sizes.title]}>
          {`${t('focusPreviewNext')}: ${next ? describe(next) : '—'}`}
        </Text>
      </View>
    </View>
  );
}

const describe = ({ start, title }: EpgProgram) =>
  `${formatTimeOfDay(start)} - ${normalizeDisplayText(title ?? '')}`;

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    borderRadius: radii.sm,
    backgroundColor: settingsPalette.surface,
  },
  channel: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, paddingHorizontal: 11 },
  texts: { flex: 1, minWidth: 0 },
  name: { color: colors.text, fontWeight: '700' },
  flags: { flexDirection: 'row', gap: 4 },
  programs: { flex: 1, minWidth: 0, paddingHorizontal: spacing.sm },
  shown: { color: colors.text, fontWeight: '700' },
  next: { color: colors.textDim },
});
