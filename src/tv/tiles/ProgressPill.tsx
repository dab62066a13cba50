import type { StyleProp, ViewStyle } from '../../ui/ui';
import { ProgressTrack } from './ProgressTrack';

export interface ProgressPillProps {
  /** A share, or above 1 a percentage. */
  progress: number;
  height?: number;
  style?: StyleProp<ViewStyle>;
}

export function ProgressPill({ progress, height = 4, style }: ProgressPillProps) {
  const percent = Number.isFinite(progress) ? Math.round(progress > 1 ? progress : progress * 100) : 0;
  return <ProgressTrack progress={percent} style={[{ height, borderRadius: height / 2 }, style]} />;
}
