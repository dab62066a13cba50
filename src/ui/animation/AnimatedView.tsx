import { type CSSProperties, useLayoutEffect, useRef } from 'react';
import type { ViewProps } from '../focus/BaseView';
import type { TvElement } from '../focus/tvProps';
import { View } from '../focus/View';
import type { AnimatedValue } from './AnimatedValue';

export interface AnimatedViewProps extends Omit<ViewProps, 'ref'> {
  value: AnimatedValue;
  /** The entries that follow the value; name none of them in `style`. Keep the function the same. */
  toStyle(value: number): CSSProperties;
}

/** Follows a value without being rendered again. */
export function AnimatedView({ value, toStyle, ...props }: AnimatedViewProps) {
  const ref = useRef<TvElement>(null);
  useLayoutEffect(() => {
    const { style } = ref.current as HTMLElement;
    const draw = (current: number) => Object.assign(style, toStyle(current));
    draw(value.current);
    return value.subscribe(draw);
  }, [value, toStyle]);
  return <View {...props} ref={ref} />;
}
