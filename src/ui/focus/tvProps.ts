import type { FocusChangeEvent, FocusNodeProps } from './FocusNode';

/** An element as references give it. On a phone the TV methods are missing. */
export interface TvElement {
  focus?(): void;
  blur?(): void;
  requestTVFocus?(): void;
  setNativeProps?(props: object): void;
  measure?(
    done: (x: number, y: number, width: number, height: number, pageX: number, pageY: number) => void,
  ): void;
  measureInWindow?(done: (x: number, y: number, width: number, height: number) => void): void;
  measureLayout?(
    ancestor: unknown,
    done: (x: number, y: number, width: number, height: number) => void,
    failed?: () => void,
  ): void;
}

/** Accepted by every view; without effect on a phone. */
export interface TvFocusProps {
  focusable?: boolean;
  isTVSelectable?: boolean;
  disabled?: boolean | null;
  hasTVPreferredFocus?: boolean;
  /** Tags of the elements that the direction keys lead to. */
  nextFocusUp?: number;
  nextFocusDown?: number;
  nextFocusLeft?: number;
  nextFocusRight?: number;
  nextFocusForward?: number;
  /** "center": scrollers bring the element, or what is inside this wrapper, to their middle. */
  scrollSnapAlign?: 'center';
  tvParallaxProperties?: object;
  tvScrollSnapOffset?: number;
  onFocus?(event: FocusChangeEvent): void;
  onBlur?(event: FocusChangeEvent): void;
  /** Hears of every element inside that takes focus, before the element itself does. */
  onFocusCapture?(event: FocusChangeEvent): void;
}

/** The engine's view of these properties. */
export function toNodeProps(props: TvFocusProps, focusable: boolean): FocusNodeProps {
  const { nextFocusUp: up, nextFocusDown: down, nextFocusLeft: left, nextFocusRight: right } = props;
  return {
    focusable,
    unpressable: props.disabled === true || props.isTVSelectable === false,
    preferred: props.hasTVPreferredFocus === true,
    links: { up, down, left, right },
    centred: props.scrollSnapAlign === 'center',
    onFocus: props.onFocus,
    onBlur: props.onBlur,
    onFocusCapture: props.onFocusCapture,
  };
}
