import { vi } from 'vitest';
import { TURN_SECONDS } from '../media/alternate';
import type { Viewer } from './Viewer';

/** The shapes, width to height, of a channel that changes between two: each as it is a second after the change. */
export async function watchShapes(viewer: Viewer): Promise<string[]> {
  const shapes = new Map<number, string>();
  const look = async () => {
    const { second = 0 } = (await viewer.look()) ?? {};
    const turn = Math.floor(second / TURN_SECONDS) % 2;
    if (second % TURN_SECONDS > 0 && !shapes.has(turn)) shapes.set(turn, (await viewer.shape()).toFixed(2));
    return shapes.size === 2;
  };
  await vi.waitUntil(look, { timeout: 60_000, interval: 50 });
  return [0, 1].map((turn) => shapes.get(turn) ?? '');
}
