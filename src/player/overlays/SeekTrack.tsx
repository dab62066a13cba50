import type { ReactNode } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii, spacing } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { StyleSheet, Text, View } from '../../ui/ui';

export interface TimelineLabels {
  startLabel: string;
  endLabel: string;
  /** How wide either of them is. */
  onTimelineLabelLayout(width: number): void;
}

/** A row of time, bar and time. */
export function TimelineRow(props: TimelineLabels & { children: ReactNode }) {
  const tellWidth = ({ nativeEvent }: { nativeEvent: { layout: { width: number } } }) =>
    props.onTimelineLabelLayout(nativeEvent.layout.width);
  return (
    <View style={styles.row}>
      <Text
        accessibilityLabel={props.startLabel}
        numberOfLines={1}
        onLayout={tellWidth}
        style={styles.time}
        testID="player-current-time"
      >
        {props.startLabel}
      </Text>
      {props.children}
      <Text numberOfLines={1} onLayout={tellWidth} style={styles.time} testID="player-end-time">
        {props.endLabel}
      </Text>
    </View>
  );
}

export function SeekTrack({ percent, isFocused = false }: { percent: number; isFocused?: boolean }) {
  const { accent } = useTheme();
  const width = `${Math.min(100, Math.max(0, percent))}%` as const;
  return (
    <View style={styles.track}>
      <View style={[styles.fill, { width, backgroundColor: accent }]}>
        {isFocused && <View style={[styles.thumb, { backgroundColor: accent }]} />}
      </View>
    </View>
  );
}

const TRACK = isTV ? 6 : 5;
const THUMB = 12;
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  time: {
    color: colors.overlayTextSoft,
    fontSize: isTV ? 15 : 13,
    lineHeight: 20,
    fontWeight: '600',
    fontVariant: ['tabular-nums'],
  },
  track: { height: TRACK, borderRadius: radii.pill, backgroundColor: colors.overlayBorderStrong },
  fill: { height: TRACK, borderRadius: radii.pill },
  thumb: {
    position: 'absolute',
    right: -THUMB / 2,
    top: (TRACK - THUMB) / 2,
    width: THUMB,
    height: THUMB,
    borderWidth: 2,
    borderColor: colors.overlayText,
    borderRadius: radii.pill,
  },
});
