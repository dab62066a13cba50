import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useGuideOfRows, VISIBLE } from '../../browse/epgWindow/useGuideOfRows';
import { colors } from '../../core/theme/colors';
import { spacing } from '../../core/theme/designTokens';
import { playerLayout } from '../../core/theme/layoutTokens';
import { findCurrentProgram } from '../../epg/nowNext/currentProgram';
import { getEpgProgramsForChannel } from '../../library/epgLookup/epgLookupKeys';
import type { EpgRecord } from '../../library/epgTypes';
import { clock } from '../../native/clock';
import { useTVFocusGuideDestinations } from '../../tv/focus/useTVFocusGuideDestinations';
import {
  FixedList,
  type FixedListElement,
  StyleSheet,
  Text,
  TVFocusGuideView,
  type TvElement,
  useHardwareBack,
  View,
} from '../../ui/ui';
import type { DrawerChannel } from '../live/liveDrawerRules';
import { DrawerChannelRow } from './DrawerChannelRow';
import { DrawerListEnd } from './DrawerListEnd';
import { playerLayers } from './playerLayers';

export interface PlayerChannelDrawerProps {
  channels: readonly DrawerChannel[];
  currentChannelId: string | undefined;
  title: string;
  epg: EpgRecord;
  hasMore: boolean;
  isLoadingMore: boolean;
  loadMoreFailed: boolean;
  retryLabel: string;
  onLoadMore(): void;
  onSelect(channel: DrawerChannel): void;
  onClose(): void;
}

const ROW_PITCH = 68;
/** Where the playing channel stands in the list at first, as a share of its height. */
export const CURRENT_AT = 0.35;
/** The list has its rows by then; those of a category may come a little later. */
const FOCUS_ATTEMPTS_MS = [80, 260];
const TRAPS = { trapFocusUp: true, trapFocusDown: true, trapFocusLeft: true, trapFocusRight: true };

/** Channels over the left edge of the picture, with what they show. Mount it to open it. */
export function PlayerChannelDrawer(props: PlayerChannelDrawerProps) {
  const { channels, currentChannelId, epg, onSelect } = props;
  const list = useRef<FixedListElement>(null);
  const currentRow = useRef<TvElement>(null);
  const hasFocus = useRef(false);
  // However late the rows come, the current one takes the first focus.
  const [awaitsFocus, setAwaitsFocus] = useState(true);
  const [openedAt] = useState(() => clock.now());
  useHardwareBack(() => {
    props.onClose();
    return true;
  });
  const found = channels.findIndex(({ id }) => id === currentChannelId);
  const current = useRef({ index: 0, count: 0 });
  useEffect(() => {
    current.current = { index: Math.max(0, found), count: channels.length };
  });

  useEffect(() => {
    const focusCurrent = () => {
      const { index, count } = current.current;
      if (hasFocus.current || count === 0) return;
      list.current?.scrollToIndex({ index, animated: false, viewPosition: CURRENT_AT });
      clock.nextFrame(() => currentRow.current?.focus?.());
    };
    const stops = FOCUS_ATTEMPTS_MS.map((delay) => clock.setTimer(focusCurrent, delay));
    return () => {
      for (const stop of stops) stop();
    };
  }, []);

  const selectedId = channels[Math.max(0, found)]?.id;
  const renderItem = useCallback(
    ({ item: channel }: { item: DrawerChannel }) => {
      const programs = getEpgProgramsForChannel(epg, channel);
      return (
        <DrawerChannelRow
          ref={channel.id === selectedId ? currentRow : undefined}
          channel={channel}
          hasTVPreferredFocus={awaitsFocus && channel.id === selectedId}
          isPlaying={channel.id === currentChannelId}
          onFocus={() => {
            hasFocus.current = true;
            setAwaitsFocus(false);
          }}
          onPress={() => onSelect(channel)}
          programme={findCurrentProgram(programs, openedAt)?.title}
        />
      );
    },
    [epg, selectedId, currentChannelId, awaitsFocus, onSelect, openedAt],
  );
  const firstRow = Math.max(0, found - 2);
  const askForGuide = useGuideOfRows(channels, firstRow);
  const destinations = useTVFocusGuideDestinations(useMemo(() => [currentRow], []));
  return (
    <View pointerEvents="box-none" style={styles.layer}>
      <TVFocusGuideView
        autoFocus
        destinations={destinations}
        {...TRAPS}
        style={styles.panel}
        testID="player-channel-drawer"
      >
        <Text numberOfLines={1} style={styles.title}>
          {props.title}
        </Text>
        <FixedList
          ref={list}
          contentContainerStyle={styles.rows}
          data={channels}
          footer={<DrawerListEnd {...props} />}
          initialNumToRender={14}
          initialScrollIndex={firstRow}
          itemLength={ROW_PITCH}
          keyExtractor={({ libraryKey }) => libraryKey}
          onEndReached={() => props.hasMore && props.onLoadMore()}
          onEndReachedThreshold={0.6}
          onVisibleItemsChange={askForGuide}
          renderItem={renderItem}
          style={styles.list}
          visibleItems={VISIBLE}
        />
      </TVFocusGuideView>
    </View>
  );
}

const styles = StyleSheet.create({
  layer: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, zIndex: playerLayers.liveDrawer },
  panel: {
    width: playerLayout.liveDrawerWidth,
    maxWidth: '44%',
    height: '100%',
    paddingTop: spacing.xl,
    backgroundColor: colors.overlayPanelStrong,
  },
  title: {
    paddingHorizontal: spacing.xl,
    paddingBottom: spacing.sm,
    color: colors.text,
    fontSize: 22,
    lineHeight: 28,
    fontWeight: '800',
  },
  /** The list cuts off what reaches beyond it, such as the focus ring. */
  rows: { paddingHorizontal: spacing.md, paddingVertical: spacing.sm },
  list: { scrollPadding: spacing.sm },
});
