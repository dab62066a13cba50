import { type Ref, useCallback, useEffectEvent, useLayoutEffect, useRef } from 'react';
import type { LayoutChangeEvent, LayoutRectangle } from 'react-native';
import { setRef } from '../setRef';

interface Watched {
  last: LayoutRectangle | null;
  report(layout: LayoutRectangle): void;
}

const watched = new Map<Element, Watched>();

function measure(element: Element): LayoutRectangle {
  const rect = element.getBoundingClientRect();
  const parent = element.parentElement?.getBoundingClientRect() ?? rect;
  return { x: rect.left - parent.left, y: rect.top - parent.top, width: rect.width, height: rect.height };
}

const isSame = (a: LayoutRectangle, b: LayoutRectangle | null) =>
  b !== null && a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;

// The browser tells of sizes only. What moves without a new size does so because its parent, or another watched
// view beside it, has one.
const observer =
  typeof ResizeObserver === 'undefined'
    ? null
    : new ResizeObserver(() => {
        for (const [element, entry] of watched) {
          const layout = measure(element);
          if (isSame(layout, entry.last)) continue;
          entry.last = layout;
          entry.report(layout);
        }
      });

/**
 * Tells a view its place in its parent, at first and whenever place or size change. Gives the reference for the view,
 * which hands the element on to `ref`.
 */
export function useLayoutEvents<T>(
  onLayout: ((event: LayoutChangeEvent) => void) | undefined,
  ref: Ref<T> | undefined,
): Ref<T> {
  const elementRef = useRef<T | null>(null);
  const report = useEffectEvent((layout: LayoutRectangle) =>
    onLayout?.({ nativeEvent: { layout } } as LayoutChangeEvent),
  );
  const isWatched = onLayout !== undefined;
  useLayoutEffect(() => {
    const element = elementRef.current;
    if (!isWatched || !(element instanceof Element)) return;
    watched.set(element, { last: null, report: (layout) => report(layout) });
    observer?.observe(element);
    // The parent stays observed, since other views in it may be watched; it is forgotten with its element.
    if (element.parentElement) observer?.observe(element.parentElement);
    return () => {
      watched.delete(element);
      observer?.unobserve(element);
    };
  }, [isWatched]);
  return useCallback(
    (element: T | null) => {
      elementRef.current = element ?? elementRef.current;
      setRef(ref, element);
    },
    [ref],
  );
}
