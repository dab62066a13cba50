import type { Rect } from './rect';

export type Direction = 'up' | 'down' | 'left' | 'right';

/**
 * A rectangle as seen by somebody who looks in a direction: `near` and `far` grow that way, `start` and `end`
 * lie across it. So every rule of the search is written once for four directions.
 */
export interface FacingRect {
  near: number;
  far: number;
  start: number;
  end: number;
}

export function facing(rect: Rect, direction: Direction): FacingRect {
  switch (direction) {
    case 'right':
      return { near: rect.left, far: rect.right, start: rect.top, end: rect.bottom };
    case 'left':
      return { near: -rect.right, far: -rect.left, start: rect.top, end: rect.bottom };
    case 'down':
      return { near: rect.top, far: rect.bottom, start: rect.left, end: rect.right };
    case 'up':
      return { near: -rect.bottom, far: -rect.top, start: rect.left, end: rect.right };
  }
}

export const isSideways = (direction: Direction) => direction === 'left' || direction === 'right';

export const overlapsAcross = (a: FacingRect, b: FacingRect) => a.start < b.end && b.start < a.end;
