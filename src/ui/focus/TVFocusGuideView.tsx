import type { ComponentType } from 'react';
import { deviceFacts } from '../../native/deviceFacts';
import { useLayoutEvents } from '../layout/useLayoutEvents';
import { BaseView, type ViewProps } from './BaseView';
import { tagOf } from './tagOf';
import { type TvElement, toNodeProps } from './tvProps';
import { useFocusNode } from './useFocusNode';
import { View } from './View';

type Destinations = readonly (TvElement | number | null | undefined)[];

export interface TVFocusGuideViewProps extends ViewProps {
  /** Focus that enters goes to the child that had it last, at first to the first one. */
  autoFocus?: boolean;
  /** Focus that enters goes to the first of these that can take it. A function is asked when it does. */
  destinations?: Destinations | (() => Destinations);
  /** A trap keeps focus inside in its direction. */
  trapFocusUp?: boolean;
  trapFocusDown?: boolean;
  trapFocusLeft?: boolean;
  trapFocusRight?: boolean;
  onFocusEnter?(): void;
  onFocusLeave?(): void;
}

function TVGuide(props: TVFocusGuideViewProps) {
  const { ref, autoFocus, destinations, onFocusEnter, onFocusLeave } = props;
  const { trapFocusUp, trapFocusDown, trapFocusLeft, trapFocusRight } = props;
  const { onFocus: _, onBlur: __, onLayout, ...rest } = props;
  const attach = useFocusNode(
    {
      ...toNodeProps(props, props.focusable === true),
      guide: {
        autoFocus: autoFocus === true,
        destinations: () =>
          ((typeof destinations === 'function' ? destinations() : destinations) ?? [])
            .map((target) => (typeof target === 'number' ? target : tagOf(target)))
            .filter((tag) => tag !== undefined),
        traps: { up: trapFocusUp, down: trapFocusDown, left: trapFocusLeft, right: trapFocusRight },
        onFocusEnter,
        onFocusLeave,
      },
    },
    ref,
  );
  return <BaseView {...rest} ref={useLayoutEvents(onLayout, attach)} />;
}
TVGuide.displayName = 'TVFocusGuideView';

/** A region that decides where focus goes when it enters, and where it may leave. On a phone a plain view. */
export const TVFocusGuideView: ComponentType<TVFocusGuideViewProps> = deviceFacts.isTV
  ? TVGuide
  : (View as ComponentType<TVFocusGuideViewProps>);
