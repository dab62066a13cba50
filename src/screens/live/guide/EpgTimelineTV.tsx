import { useCallback, useEffect, useEffectEvent, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { getEpgProgramsForChannel } from '../../../library/epgLookup/epgLookupKeys';
import { useIPTVGuide, useIPTVPlayback, useIPTVProfiles } from '../../../state';
import { useMiniPlayerReach } from '../../../state/playback/useMiniPlayerReach';
import { TV_FAST_SCROLL_PAGE_ROWS } from '../../../tv/focus/fastScrollRules';
import { MediaEmptyState } from '../../../tv/kit';
import {
  ActivityIndicator,
  AnimatedView,
  FixedList,
  FOCUS_OUTLINE_REACH,
  StyleSheet,
  TVFocusGuideView,
  type TvElement,
  View,
} from '../../../ui/ui';
import type { LiveChannel } from '../LiveChannelList';
import { EpgWait } from './EpgWait';
import { FocusPreviewBar } from './FocusPreviewBar';
import { GuideRow } from './GuideRow';
import { followTimeline, useGuide } from './guideContext';
import type { LiveEpgSurfaceProps } from './LiveEpgSurface';
import { QuickJumpBar } from './QuickJumpBar';
import { TimeHeaderLayer } from './TimeHeaderLayer';
import { useEpgTimelineBounds } from './useEpgTimelineBounds';
import { useGuidePrograms } from './useGuidePrograms';
import { useHandOnGuide } from './useHandOnGuide';
import { useRemoteInRows } from './useRemoteInRows';
import { useTimelineDrag } from './useTimelineDrag';

/** The guide itself: buttons, hours, and the rows of the channels. */
export function EpgTimelineTV(props: LiveEpgSurfaceProps & { openedAt: number }) {
  const { channels, shownChannels, favoriteKeys, hasMore } = props;
  const guide = useGuide();
  const { view, scrollX, sizes } = guide;
  const { accent } = useTheme();
  const { t } = useTranslation();
  const { hasCatchup } = useIPTVGuide();
  const { isAllProvidersScope } = useIPTVProfiles();
  const playingId = useIPTVPlayback().currentStream?.id;
  const nowMs = useEpgTimelineBounds(channels, guide, props.openedAt);
  const { records, isReading, showRows, isNearEnd } = useGuidePrograms(shownChannels, view);
  const firstButton = useRef<TvElement>(null);
  const onFocusChange = useRemoteInRows(
    shownChannels,
    (channel) => getEpgProgramsForChannel(records, channel),
    firstButton,
  );

  const loadMore = useEffectEvent(props.loadMore);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each page, which may bring no row to show
  useEffect(() => {
    if (isNearEnd && hasMore) loadMore();
  }, [isNearEnd, hasMore, channels.length]);

  const renderItem = useCallback(
    ({ item: channel }: { item: LiveChannel }) => (
      <GuideRow
        channel={channel}
        hasCatchup={hasCatchup(channel)}
        isFavorite={favoriteKeys.has(channel.libraryKey)}
        isPlaying={channel.id === playingId}
        nowMs={nowMs}
        onFocusChange={onFocusChange}
        programs={getEpgProgramsForChannel(records, channel)}
        showsProvider={isAllProvidersScope}
      />
    ),
    [hasCatchup, favoriteKeys, playingId, nowMs, onFocusChange, records, isAllProvidersScope],
  );
  const focusFirstButton = useCallback(() => firstButton.current?.requestTVFocus?.(), []);
  const drag = useTimelineDrag(guide);
  const hand = useHandOnGuide(view);
  const coveredBelow = useMiniPlayerReach();
  return (
    <View {...hand} style={styles.guide}>
      <View style={styles.header}>{props.header}</View>
      <QuickJumpBar
        ref={firstButton}
        favoritesOnly={props.favoritesOnly}
        onFavoritesOnlyPress={props.toggleFavoritesOnly}
      />
      <TimeHeaderLayer nowMs={nowMs} />
      <View
        onLayout={({ nativeEvent }) => view.resize(nativeEvent.layout.width - sizes.channelWidth)}
        style={[styles.body, styles.clipped]}
      >
        <EpgWait
          channels={channels}
          isReading={isReading}
          onFocusLost={focusFirstButton}
          rowCount={shownChannels.length}
        >
          <FocusPreviewBar
            channels={shownChannels}
            favoriteKeys={favoriteKeys}
            focusedChannelId={props.focusedChannelId}
            nowMs={nowMs}
            records={records}
          />
          <TVFocusGuideView autoFocus style={styles.body} trapFocusLeft trapFocusRight>
            <View {...drag} style={styles.body}>
              <FixedList
                ref={props.ref}
                contentContainerStyle={[styles.rows, { paddingBottom: coveredBelow }]}
                data={shownChannels}
                drawDistance={TV_FAST_SCROLL_PAGE_ROWS * sizes.rowHeight}
                // The star is remembered: a guide without a word would look broken from then on.
                empty={
                  !hasMore && (
                    <MediaEmptyState
                      icon="star-border"
                      message={t('noChannelsInCategory')}
                      title={t('favoritesOnly')}
                    />
                  )
                }
                footer={props.isLoadingMore && <ActivityIndicator color={accent} />}
                itemLength={sizes.rowHeight}
                keyExtractor={keyOf}
                onVisibleItemsChange={showRows}
                renderItem={renderItem}
                style={{ scrollPaddingBottom: coveredBelow }}
                visibleItems={VISIBLE}
              />
              <View style={[styles.over, { left: sizes.channelWidth }]}>
                <AnimatedView style={styles.timeline} toStyle={followTimeline} value={scrollX}>
                  {shownChannels.length > 0 && (
                    <View style={[styles.now, { left: view.xAt(nowMs), backgroundColor: accent }]} />
                  )}
                </AnimatedView>
              </View>
            </View>
          </TVFocusGuideView>
        </EpgWait>
      </View>
    </View>
  );
}

const keyOf = ({ id }: LiveChannel) => id;
const VISIBLE = { share: 0.01, forMs: 0 };

const styles = StyleSheet.create({
  guide: { flex: 1, minHeight: 0 },
  /** The outline of its buttons reaches beyond them. */
  header: { paddingHorizontal: FOCUS_OUTLINE_REACH + 2 },
  body: { flex: 1, minHeight: 0 },
  clipped: { overflow: 'hidden' },
  /** Around the list it would not count: the browser took each stroke to the side for one that scrolls. */
  rows: { touchAction: 'pan-y' } as object,
  over: {
    position: 'absolute',
    right: 0,
    top: 0,
    bottom: 0,
    overflow: 'hidden',
    pointerEvents: 'none',
  } as object,
  timeline: { position: 'absolute', left: 0, top: 0, bottom: 0, width: 0 },
  now: { position: 'absolute', top: 0, bottom: 0, width: 2, opacity: 0.6 },
});
