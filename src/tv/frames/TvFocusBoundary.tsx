import { TVFocusGuideView, type TVFocusGuideViewProps } from '../../ui/ui';

export type TvFocusBoundaryProps = Pick<
  TVFocusGuideViewProps,
  | 'children'
  | 'autoFocus'
  | 'destinations'
  | 'trapFocusUp'
  | 'trapFocusDown'
  | 'trapFocusLeft'
  | 'trapFocusRight'
  | 'style'
>;

/** A part of the screen that can keep the focus inside. */
export function TvFocusBoundary({ autoFocus = false, ...props }: TvFocusBoundaryProps) {
  return <TVFocusGuideView {...props} autoFocus={autoFocus} />;
}
