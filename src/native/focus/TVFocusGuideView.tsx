import type { ComponentType, Ref } from 'react';
import { View as PlainView } from 'react-native';
import { deviceFacts } from '../deviceFacts';
import { tagOf } from './tagOf';
import { type TvElement, toNodeProps } from './tvProps';
import { useFocusNode } from './useFocusNode';
import type { ViewProps } from './View';

export interface TVFocusGuideViewProps extends ViewProps {
  /** Focus that enters goes to the child that had it last, at first to the first one. */
  autoFocus?: boolean;
  /** Focus that enters goes to the first of these that can take it. Elements or tags. */
  destinations?: readonly (TvElement | number | null | undefined)[];
  /** A trap keeps focus inside in its direction. */
  trapFocusUp?: boolean;
  trapFocusDown?: boolean;
  trapFocusLeft?: boolean;
  trapFocusRight?: boolean;
  onFocusEnter?(): void;
  onFocusLeave?(): void;
}

const BaseView = PlainView as unknown as ComponentType<ViewProps>;

function TVGuide(props: TVFocusGuideViewProps) {
  const { ref, autoFocus, destinations, onFocusEnter, onFocusLeave } = props;
  const { trapFocusUp, trapFocusDown, trapFocusLeft, trapFocusRight, onFocus, onBlur, ...rest } = props;
  const attach = useFocusNode(
    {
      ...toNodeProps({ ...rest, onFocus, onBlur }, props.focusable === true),
      guide: {
        autoFocus: autoFocus === true,
        destinations: () =>
          (destinations ?? [])
            .map((target) => (typeof target === 'number' ? target : tagOf(target)))
            .filter((tag) => tag !== undefined),
        traps: { up: trapFocusUp, down: trapFocusDown, left: trapFocusLeft, right: trapFocusRight },
        onFocusEnter,
        onFocusLeave,
      },
    },
    ref,
  );
  return <BaseView {...rest} ref={attach as Ref<TvElement>} />;
}
TVGuide.displayName = 'TVFocusGuideView';

/** A region that decides where focus goes when it enters, and where it may leave. On a phone a plain view. */
export const TVFocusGuideView: ComponentType<TVFocusGuideViewProps> = deviceFacts.isTV
  ? TVGuide
  : (BaseView as ComponentType<TVFocusGuideViewProps>);
