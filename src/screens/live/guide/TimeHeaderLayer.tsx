import { memo, useSyncExternalStore } from 'react';
import { colors } from '../../../core/theme/colors';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { formatTimeOfDay } from '../../../core/timing/formatTimeOfDay';
import { getEpgTimelineVisibleHeaders } from '../../../library/epgTimeline/epgTimeline';
import { deviceFacts } from '../../../native/deviceFacts';
import { AnimatedView, StyleSheet, Text, View } from '../../../ui/ui';
import { followTimeline, useGuide } from './guideContext';

const formatDay = new Intl.DateTimeFormat(deviceFacts.locales()[0]?.languageTag, {
  weekday: 'short',
  month: 'short',
  day: 'numeric',
});

/** The half hours above the rows, and the day that is in view. */
export const TimeHeaderLayer = memo(function TimeHeaderLayer({ nowMs }: { nowMs: number }) {
  const { view, scrollX, sizes } = useGuide();
  const { accent } = useTheme();
  const { startX, endX } = useSyncExternalStore(view.window.subscribe, view.window.get);
  const headers = getEpgTimelineVisibleHeaders({
    timelineStartMs: view.originMs,
    timelineEndMs: view.endMs,
    visibleStartMs: view.timeAt(startX),
    visibleEndMs: view.timeAt(endX),
    pixelsPerMinute: sizes.pixelsPerMinute,
  });
  return (
    <View style={[styles.bar, { height: sizes.headerHeight }]}>
      <Text numberOfLines={1} style={[styles.day, sizes.label, { width: sizes.channelWidth }]}>
        {endX > 0 && formatDay.format(view.timeAt((startX + endX) / 2))}
      </Text>
      <View style={styles.times}>
        <AnimatedView style={styles.cells} toStyle={followTimeline} value={scrollX}>
          {headers.map(({ index, startMs, left, width, showDate }) => (
            <View key={index} style={[styles.cell, { left, width }]}>
              {showDate && (
                <Text numberOfLines={1} style={[styles.time, sizes.label]}>
                  {formatDay.format(startMs)}
                </Text>
              )}
              <Text numberOfLines={1} style={[styles.time, sizes.label]}>
                {formatTimeOfDay(startMs)}
              </Text>
            </View>
          ))}
          <View style={[styles.now, { left: view.xAt(nowMs), backgroundColor: accent }]} />
        </AnimatedView>
      </View>
    </View>
  );
});

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center' },
  day: { paddingHorizontal: 11, color: colors.text, fontWeight: '800' },
  times: { flex: 1, alignSelf: 'stretch', overflow: 'hidden' },
  cells: { position: 'absolute', left: 0, top: 0, bottom: 0, width: 0, justifyContent: 'center' },
  cell: { position: 'absolute', paddingLeft: 6, borderLeftWidth: 1, borderLeftColor: colors.textMuted },
  time: { color: colors.textDim, fontVariant: ['tabular-nums'] },
  now: { position: 'absolute', top: 0, width: 3, height: 40 },
});
