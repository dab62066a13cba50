import { isTV } from '../../core/device/runtimePlatform';
import { StyleSheet, View } from '../../ui/ui';
import { useMobileSeekGesture } from '../control/useMobileSeekGesture';
import { SeekTrack, type TimelineLabels, TimelineRow } from './SeekTrack';

export interface SeekProgressRowProps extends TimelineLabels {
  canSeek: boolean;
  percent: number;
  /** A finger is on the bar, or has left it. */
  onSeekBarTouch(ratio: number, hasEnded: boolean): void;
}

/** How far playback has come. On a phone a finger chooses another place. */
export function SeekProgressRow({ canSeek, percent, onSeekBarTouch, ...labels }: SeekProgressRowProps) {
  const gesture = useMobileSeekGesture(onSeekBarTouch);
  return (
    <TimelineRow {...labels}>
      <View {...(canSeek && !isTV && gesture)} style={styles.bar} testID="player-seek-bar">
        <SeekTrack percent={percent} />
      </View>
    </TimelineRow>
  );
}

const styles = StyleSheet.create({
  bar: { flex: 1, minHeight: isTV ? 22 : 36, justifyContent: 'center' },
});
