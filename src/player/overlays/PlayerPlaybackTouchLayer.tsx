import { panGestureView as PanGestureView, type PanGestureViewProps } from '../../native/panGestureView';
import { Pressable, type PressableProps, StyleSheet } from '../../ui/ui';

interface PlayerPlaybackTouchLayerProps extends PressableProps {
  gesture: Omit<PanGestureViewProps, 'children'>;
  style: object;
}

/** Takes what is done to the picture itself. */
export function PlayerPlaybackTouchLayer({ gesture, style, ...touch }: PlayerPlaybackTouchLayerProps) {
  if (!PanGestureView) return <Pressable {...touch} style={style} />;
  return (
    <PanGestureView {...gesture} style={style}>
      <Pressable {...touch} style={StyleSheet.absoluteFill} />
    </PanGestureView>
  );
}
