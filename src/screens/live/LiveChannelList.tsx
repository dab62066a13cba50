import { memo, type ReactNode, type Ref, useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { useGuideOfRows, VISIBLE } from '../../browse/epgWindow/useGuideOfRows';
import { LibraryRefreshControl } from '../../browse/LibraryRefreshControl';
import { resolveShownPrograms } from '../../browse/resolveShownPrograms';
import { isTV, platformOS } from '../../core/device/runtimePlatform';
import { spacing } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { getChannelListPerfConfig } from '../../library/channelList/channelListPerfConfig';
import { getEpgProgramsForChannel } from '../../library/epgLookup/epgLookupKeys';
import type { LibraryChannel } from '../../library/libraryTypes';
import type { Scoped } from '../../library/scoping/scopeProviderLibraryItem';
import { useIPTVEpgLibrary, useIPTVGuide, useIPTVPlayback, useIPTVProfiles } from '../../state';
import { useMiniPlayerReach } from '../../state/playback/useMiniPlayerReach';
import {
  ActivityIndicator,
  FixedList,
  type FixedListElement,
  FOCUS_OUTLINE_REACH,
  StyleSheet,
} from '../../ui/ui';
import type { ChannelListDensityMetrics } from './channelListDensityMetrics';
import { LiveChannelRow } from './LiveChannelRow';
import { useLiveClock } from './useLiveClock';
import { useLogoPrefetch } from './useLogoPrefetch';

export type LiveChannel = Scoped<LibraryChannel>;

export interface LiveChannelListProps {
  ref: Ref<FixedListElement>;
  channels: readonly LiveChannel[];
  /** How many channels come before the first one, in the categories before this one. */
  numberBase: number;
  metrics: ChannelListDensityMetrics;
  favoriteKeys: ReadonlySet<string>;
  hasMore: boolean;
  isLoadingMore: boolean;
  loadMore(): void;
  header?: ReactNode;
}

const perf = getChannelListPerfConfig({ isTV, platformOS });

/** The channels of one category, with what runs on them. */
export const LiveChannelList = memo(function LiveChannelList(props: LiveChannelListProps) {
  const { channels, numberBase, metrics, favoriteKeys, hasMore, isLoadingMore, loadMore } = props;
  const { t } = useTranslation();
  const { accent } = useTheme();
  const { epg } = useIPTVEpgLibrary();
  const { hasCatchup } = useIPTVGuide();
  const { isAllProvidersScope } = useIPTVProfiles();
  const playingId = useIPTVPlayback().currentStream?.id;
  const nowMs = useLiveClock();
  const prefetchVisible = useLogoPrefetch(channels);
  const askForGuide = useGuideOfRows(channels);
  const followRows = useCallback(
    (rows: { first: number; last: number }) => {
      prefetchVisible(rows);
      askForGuide(rows);
    },
    [prefetchVisible, askForGuide],
  );
  const roomBelow = ROW_MARGIN + useMiniPlayerReach();
  const renderItem = useCallback(
    ({ item: channel, index }: { item: LiveChannel; index: number }) => {
      const shown = resolveShownPrograms(getEpgProgramsForChannel(epg, channel), nowMs);
      const program = shown?.currentProgram ?? shown?.nextProgram;
      const isNext = shown !== null && !shown.currentProgram;
      return (
        <LiveChannelRow
          id={channel.id}
          hasCatchup={hasCatchup(channel)}
          isAdult={channel.isAdult === true}
          isFavorite={favoriteKeys.has(channel.libraryKey)}
          isPlaying={channel.id === playingId}
          logo={channel.logo}
          metrics={metrics}
          name={channel.name}
          number={numberBase + index + 1}
          programEnd={program?.end}
          programStart={program?.start}
          programTitle={isNext ? `${t('focusPreviewNext')}: ${program?.title}` : program?.title}
          progressPercent={shown?.progressPercent}
          providerName={isAllProvidersScope ? channel.providerName : undefined}
        />
      );
    },
    [t, epg, nowMs, hasCatchup, favoriteKeys, playingId, metrics, numberBase, isAllProvidersScope],
  );
  return (
    <FixedList
      ref={props.ref}
      contentContainerStyle={[styles.rows, { paddingBottom: roomBelow }]}
      data={channels}
      footer={isLoadingMore && <ActivityIndicator color={accent} style={styles.spinner} />}
      header={props.header}
      initialNumToRender={perf.initialNumToRender}
      itemLength={metrics.channelRowHeight}
      keyExtractor={keyOf}
      maxToRenderPerBatch={perf.maxToRenderPerBatch}
      onEndReached={hasMore ? loadMore : undefined}
      onEndReachedThreshold={END_THRESHOLD}
      onVisibleItemsChange={followRows}
      refreshControl={!isTV && <LibraryRefreshControl />}
      renderItem={renderItem}
      style={isTV && [styles.tvList, { scrollPaddingBottom: roomBelow }]}
      updateCellsBatchingPeriod={perf.updateCellsBatchingPeriod}
      visibleItems={VISIBLE}
      windowSize={perf.windowSize}
    />
  );
});

const keyOf = ({ id }: LiveChannel) => id;
const END_THRESHOLD = 0.7;

/** The list cuts off what reaches beyond it, such as the outline of the row that has the focus. */
const ROW_MARGIN = FOCUS_OUTLINE_REACH + 2;
const styles = StyleSheet.create({
  rows: { padding: ROW_MARGIN },
  tvList: { scrollPadding: ROW_MARGIN },
  spinner: { paddingVertical: spacing.lg },
});
