import type { ComponentType, ReactNode } from 'react';
import { nativeModule } from './nativeModules';

export interface PanGestureViewProps {
  enabled: boolean;
  onBegin(): void;
  /** How far it went, in pixels; it does not succeed when the system takes it away. */
  onEnd(way: { x: number; y: number }, hasSucceeded: boolean): void;
  style?: object;
  /** They keep their touches; the view itself has none. */
  children: ReactNode;
}

/** Feels strokes of a pointer and of two fingers on the trackpad of a Mac. */
export const panGestureView: ComponentType<PanGestureViewProps> | null = nativeModule(
  'panGestureView',
  () => null,
);
