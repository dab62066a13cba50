import {
  type ReactNode,
  type Ref,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { useEpgLazyWindowRecords } from '../../../browse/epgWindow/useEpgLazyWindowRecords';
import { isTV } from '../../../core/device/runtimePlatform';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { getCatchupWindowMs } from '../../../library/catchup/catchupSupport';
import { getEpgProgramsForChannel } from '../../../library/epgLookup/epgLookupKeys';
import { resolveEpgTimelineBounds } from '../../../library/epgTimeline/epgTimeline';
import { clock } from '../../../native/clock';
import { useIPTVCollections, useIPTVGuide, useIPTVPlayback } from '../../../state';
import {
  ActivityIndicator,
  AnimatedValue,
  AnimatedView,
  FixedList,
  type FixedListElement,
  FOCUS_OUTLINE_REACH,
  StyleSheet,
  TVFocusGuideView,
  useRemoteEvents,
  useWindowFacts,
  View,
} from '../../../ui/ui';
import type { LiveChannel } from '../LiveChannelList';
import { type LiveRowHost, LiveRowHostContext } from '../LiveChannelRow';
import { useLiveClock } from '../useLiveClock';
import { GuideBounds } from './GuideBounds';
import { GuideRow } from './GuideRow';
import { GuideTimeHeader } from './GuideTimeHeader';
import { GuideView } from './GuideView';
import { followTimeline, type Guide, GuideContext } from './guideContext';
import { resolveGuideSizes } from './guideSizes';
import { limitGuideAxis } from './limitGuideAxis';
import { QuickJumpBar } from './QuickJumpBar';

export interface LiveEpgSurfaceProps {
  ref: Ref<FixedListElement>;
  channels: readonly LiveChannel[];
  hasMore: boolean;
  isLoadingMore: boolean;
  loadMore(): void;
  header?: ReactNode;
  /** Something above the rows has taken the focus. */
  onHeaderFocus(): void;
}

const HOUR_MS = 3_600_000;
/** Programmes are loaded for whole blocks of rows: with each step down they would be loaded anew. */
const BLOCK = 10;
const MARGIN = 4;

/** The channels of a category over the hours and days. */
export function LiveEpgSurface(props: LiveEpgSurfaceProps) {
  const { width } = useWindowFacts();
  const sizes = resolveGuideSizes({ isTV, width });
  const [openedAt] = useState(clock.now);
  const guide = useMemo<Guide>(() => {
    const scrollX = new AnimatedValue(0);
    return { scrollX, sizes, view: new GuideView(openedAt, sizes.pixelsPerMinute, scrollX) };
  }, [sizes, openedAt]);
  return (
    <GuideContext value={guide}>
      <GuideTimeline key={sizes.rowHeight} {...props} guide={guide} openedAt={openedAt} />
    </GuideContext>
  );
}

function GuideTimeline(props: LiveEpgSurfaceProps & { guide: Guide; openedAt: number }) {
  const { channels, guide } = props;
  const { view, scrollX, sizes } = guide;
  const host = useContext(LiveRowHostContext) as LiveRowHost;
  const { accent } = useTheme();
  const { hasCatchup } = useIPTVGuide();
  const { isFavorite } = useIPTVCollections();
  const playingId = useIPTVPlayback().currentStream?.id;
  const nowMs = useLiveClock();
  const [visible, setVisible] = useState({ first: 0, last: BLOCK - 1 });
  const records = useShownPrograms(channels, visible, view);
  useGuideAxis(channels, view, props.openedAt);

  const focusedId = useRef<string | null>(null);
  const onFocusChange = useCallback(
    (channelId: string, hasFocus: boolean) => {
      if (hasFocus) focusedId.current = channelId;
      else if (focusedId.current === channelId) focusedId.current = null;
      if (hasFocus) host.markFocused(channelId);
    },
    [host],
  );
  useRemoteEvents(({ eventType, eventKeyAction }) => {
    const channel = channels.find(({ id }) => id === focusedId.current);
    if (!channel || eventKeyAction === 1) return;
    const programs = getEpgProgramsForChannel(records, channel);
    if (eventType === 'right') view.moveRight(programs);
    else if (eventType === 'left' && !view.moveLeft(programs, hasCatchup(channel), nowMs)) {
      // A held key stops at the channel.
      if (eventKeyAction === 0) host.openCategories();
    }
  });

  const renderItem = useCallback(
    ({ item: channel }: { item: LiveChannel }) => (
      <GuideRow
        channel={channel}
        hasCatchup={hasCatchup(channel)}
        isFavorite={isFavorite(channel.libraryKey)}
        isPlaying={channel.id === playingId}
        nowMs={nowMs}
        onFocusChange={onFocusChange}
        programs={getEpgProgramsForChannel(records, channel)}
      />
    ),
    [hasCatchup, isFavorite, playingId, nowMs, onFocusChange, records],
  );
  const drag = useDrag(guide);
  return (
    <View style={styles.guide}>
      <View style={styles.header}>{props.header}</View>
      <QuickJumpBar onFocus={props.onHeaderFocus} />
      <GuideTimeHeader />
      <TVFocusGuideView autoFocus style={styles.body} trapFocusLeft trapFocusRight>
        <View
          {...drag}
          onLayout={({ nativeEvent }) =>
            view.resize(nativeEvent.layout.width - sizes.channelWidth, clock.now())
          }
          style={styles.body}
        >
          <FixedList
            ref={props.ref}
            data={channels}
            footer={props.isLoadingMore && <ActivityIndicator color={accent} />}
            itemLength={sizes.rowHeight}
            keyExtractor={keyOf}
            onEndReached={props.hasMore ? props.loadMore : undefined}
            onEndReachedThreshold={0.7}
            onVisibleItemsChange={setVisible}
            renderItem={renderItem}
            visibleItems={VISIBLE}
            windowSize={3}
          />
          <View style={[styles.over, { left: sizes.channelWidth }]}>
            <AnimatedView style={styles.blocks} toStyle={followTimeline} value={scrollX}>
              <View style={[styles.now, { left: view.xAt(nowMs), backgroundColor: accent }]} />
            </AnimatedView>
          </View>
        </View>
      </TVFocusGuideView>
    </View>
  );
}

const keyOf = ({ id }: LiveChannel) => id;
const VISIBLE = { share: 0.01, forMs: 80 };

/** The programmes of the rows and hours near the view. */
function useShownPrograms(
  channels: readonly LiveChannel[],
  visible: { first: number; last: number },
  view: GuideView,
) {
  const { epg, loadEpgWindowForChannels } = useIPTVGuide();
  const { startX, endX } = useSyncExternalStore(view.window.subscribe, view.window.get);
  const first = Math.max(0, Math.floor((visible.first - MARGIN) / BLOCK) * BLOCK);
  const end = Math.ceil((visible.last + 1 + MARGIN) / BLOCK) * BLOCK;
  const shown = useMemo(() => channels.slice(first, end), [channels, first, end]);
  const channelSignature = useMemo(
    () =>
      JSON.stringify(
        shown.map(({ providerId, id, tvgId, epgChannelId }) => [providerId, id, tvgId, epgChannelId]),
      ),
    [shown],
  );
  return useEpgLazyWindowRecords({
    epg,
    channels: shown,
    channelSignature,
    load: loadEpgWindowForChannels,
    startMs: view.timeAt(startX) - HOUR_MS,
    endMs: view.timeAt(endX) + (endX > 0 ? HOUR_MS : -HOUR_MS),
  });
}

/** Lets people go as far as there are programmes, or recordings. */
function useGuideAxis(channels: readonly LiveChannel[], view: GuideView, openedAt: number): void {
  const { epg, getEpgBoundsForChannels } = useIPTVGuide();
  const [bounds] = useState(() => new GuideBounds());
  const storedBounds = useSyncExternalStore(bounds.known.subscribe, bounds.known.get);
  useEffect(() => {
    void bounds.read(channels, epg, getEpgBoundsForChannels);
  }, [bounds, channels, epg, getEpgBoundsForChannels]);
  useEffect(() => {
    const archiveMs = channels.reduce((most, channel) => Math.max(most, getCatchupWindowMs(channel)), 0);
    const common = {
      nowMs: openedAt,
      archivePastHours: archiveMs / HOUR_MS,
      defaultPastHours: 3,
      defaultFutureHours: 24,
    };
    const axis =
      limitGuideAxis(resolveEpgTimelineBounds({ ...common, storedBounds, epg }), openedAt) ??
      limitGuideAxis(resolveEpgTimelineBounds({ ...common, epg: {} }), openedAt);
    if (axis) view.limit(axis);
  }, [channels, epg, openedAt, storedBounds, view]);
}

/** By touch the hours move sideways with the finger; up and down is the list's own. */
function useDrag({ view, scrollX }: Guide) {
  const from = useRef<{ pointerX: number; scrollX: number } | null>(null);
  if (isTV) return {};
  const end = () => {
    from.current = null;
  };
  return {
    onPointerDown: ({ nativeEvent }: { nativeEvent: { clientX: number; pointerType: string } }) => {
      // The end of a drag with a mouse is a click on what lies under it.
      if (nativeEvent.pointerType !== 'mouse')
        from.current = { pointerX: nativeEvent.clientX, scrollX: scrollX.current };
    },
    onPointerMove: ({ nativeEvent }: { nativeEvent: { clientX: number } }) => {
      if (from.current) view.scrollTo(from.current.scrollX + from.current.pointerX - nativeEvent.clientX);
    },
    onPointerUp: end,
    onPointerCancel: end,
    onPointerLeave: end,
  };
}

const styles = StyleSheet.create({
  guide: { flex: 1, minHeight: 0 },
  /** The outline of its buttons reaches beyond them. */
  header: { paddingHorizontal: FOCUS_OUTLINE_REACH + 2 },
  body: { flex: 1, minHeight: 0, touchAction: 'pan-y' } as object,
  over: {
    position: 'absolute',
    right: 0,
    top: 0,
    bottom: 0,
    overflow: 'hidden',
    pointerEvents: 'none',
  } as object,
  blocks: { position: 'absolute', left: 0, top: 0, bottom: 0, width: 0 },
  now: { position: 'absolute', top: 0, bottom: 0, width: 2, opacity: 0.6 },
});
