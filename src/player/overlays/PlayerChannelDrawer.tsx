import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { channelLogo } from '../../core/brand/pictures';
import { colors } from '../../core/theme/colors';
import { radii, spacing } from '../../core/theme/designTokens';
import { playerLayout } from '../../core/theme/layoutTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { findCurrentProgram } from '../../epg/nowNext/currentProgram';
import { getEpgProgramsForChannel } from '../../library/epgLookup/epgLookupKeys';
import type { EpgRecord } from '../../library/epgTypes';
import { clock } from '../../native/clock';
import { useTVFocusGuideDestinations } from '../../tv/focusReturn/useTVFocusGuideDestinations';
import { AppImage } from '../../tv/images/AppImage';
import { TvFocusableSurface } from '../../tv/kit';
import {
  ActivityIndicator,
  FixedList,
  type FixedListElement,
  MaterialIcon,
  StyleSheet,
  Text,
  TVFocusGuideView,
  type TvElement,
  useHardwareBack,
  View,
} from '../../ui/ui';
import type { DrawerChannel } from '../live/liveDrawerRules';
import { playerLayers } from './playerLayers';

export interface PlayerChannelDrawerProps {
  channels: readonly DrawerChannel[];
  currentChannelId: string | undefined;
  title: string;
  epg: EpgRecord;
  noEpgLabel: string;
  hasMore: boolean;
  isLoadingMore: boolean;
  loadMoreFailed: boolean;
  retryLabel: string;
  onLoadMore(): void;
  onSelect(channel: DrawerChannel): void;
  onClose(): void;
}

const ROW_PITCH = 68;
const ROW_HEIGHT = 64;
const CURRENT_AT = 0.35;
/** The list has its rows by then; those of a category may come a little later. */
const FOCUS_ATTEMPTS_MS = [80, 260];
const TRAPS = { trapFocusUp: true, trapFocusDown: true, trapFocusLeft: true, trapFocusRight: true };

/** Channels over the left edge of the picture, with what they show. Mount it to open it. */
export function PlayerChannelDrawer(props: PlayerChannelDrawerProps) {
  const { channels, currentChannelId, epg, noEpgLabel, onSelect } = props;
  const { accent } = useTheme();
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
        <ChannelRow
          ref={channel.id === selectedId ? currentRow : undefined}
          channel={channel}
          hasTVPreferredFocus={awaitsFocus && channel.id === selectedId}
          isPlaying={channel.id === currentChannelId}
          onFocus={() => {
            hasFocus.current = true;
            setAwaitsFocus(false);
          }}
          onPress={() => onSelect(channel)}
          programme={findCurrentProgram(programs, openedAt)?.title ?? noEpgLabel}
        />
      );
    },
    [epg, selectedId, currentChannelId, awaitsFocus, onSelect, openedAt, noEpgLabel],
  );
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
          footer={<More {...props} accent={accent} />}
          initialNumToRender={14}
          initialScrollIndex={Math.max(0, found - 2)}
          itemLength={ROW_PITCH}
          keyExtractor={({ libraryKey }) => libraryKey}
          onEndReached={() => props.hasMore && props.onLoadMore()}
          onEndReachedThreshold={0.6}
          renderItem={renderItem}
          style={styles.list}
        />
      </TVFocusGuideView>
    </View>
  );
}

interface ChannelRowProps {
  ref?: React.Ref<TvElement>;
  channel: DrawerChannel;
  hasTVPreferredFocus: boolean;
  isPlaying: boolean;
  programme: string;
  onFocus(): void;
  onPress(): void;
}

function ChannelRow({ channel, isPlaying, programme, ...row }: ChannelRowProps) {
  const { accent } = useTheme();
  return (
    <TvFocusableSurface
      {...row}
      accessibilityLabel={`${channel.name}, ${programme}`}
      lowCost
      selected={isPlaying}
      style={styles.row}
      variant="row"
    >
      <View style={styles.logo}>
        {channel.logo ? (
          <AppImage
            contentFit="contain"
            fallbackSource={channelLogo}
            placeholder={null}
            style={StyleSheet.absoluteFill}
            uri={channel.logo}
          />
        ) : (
          <MaterialIcon color={colors.textDim} name="tv" size={24} />
        )}
      </View>
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[styles.name, isPlaying && { color: accent }]}>
          {channel.name}
        </Text>
        <Text numberOfLines={1} style={styles.programme}>
          {programme}
        </Text>
      </View>
      {isPlaying && <MaterialIcon color={accent} name="check" size={20} />}
    </TvFocusableSurface>
  );
}

type MoreProps = Pick<
  PlayerChannelDrawerProps,
  'isLoadingMore' | 'loadMoreFailed' | 'retryLabel' | 'onLoadMore'
> & { accent: string };

function More({ isLoadingMore, loadMoreFailed, retryLabel, onLoadMore, accent }: MoreProps) {
  if (isLoadingMore) return <ActivityIndicator color={accent} style={styles.spinner} />;
  return loadMoreFailed ? (
    <TvFocusableSurface
      accessibilityLabel={retryLabel}
      lowCost
      onPress={onLoadMore}
      style={styles.row}
      variant="row"
    >
      <Text style={[styles.name, { color: accent }]}>{retryLabel}</Text>
    </TvFocusableSurface>
  ) : null;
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
  row: {
    height: ROW_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.sm,
    borderRadius: radii.md,
  },
  logo: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, minWidth: 0 },
  name: { color: colors.text, fontSize: 16, lineHeight: 21, fontWeight: '700' },
  programme: { color: colors.textDim, fontSize: 13, lineHeight: 18 },
  spinner: { height: ROW_HEIGHT },
});
