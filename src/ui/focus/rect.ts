export interface Rect {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** The part of `rect` inside `bounds`; a rectangle that lies outside shrinks to the nearest edge. */
export function clampRect(rect: Rect, bounds: Rect): Rect {
  const clampX = (x: number) => Math.min(Math.max(x, bounds.left), bounds.right);
  const clampY = (y: number) => Math.min(Math.max(y, bounds.top), bounds.bottom);
  return {
    left: clampX(rect.left),
    top: clampY(rect.top),
    right: clampX(rect.right),
    bottom: clampY(rect.bottom),
  };
}

export const isEmptyRect = (rect: Rect) => rect.right <= rect.left || rect.bottom <= rect.top;
