/*
 * Fills its parent with a flex box, a row by default, and passes the other view props through; the
 * caller's style is applied last and wins.
 */
import { colors } from '../../core/theme/colors';
import { View, type ViewProps } from '../../ui/ui';

export interface MediaScreenShellProps extends ViewProps {
  direction?: 'row' | 'column';
  backgroundColor?: string;
}

/** The outermost box of a media screen. */
export function MediaScreenShell(props: MediaScreenShellProps) {
  const { direction: flexDirection = 'row', backgroundColor = colors.bg, style, ...view } = props;
  return <View {...view} style={[{ flex: 1, flexDirection, backgroundColor }, style]} />;
}
