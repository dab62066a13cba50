import type { Page } from 'playwright';

interface Place {
  x: number;
  y: number;
}

const STEPS = 8;

/** Lays a finger on the screen of a phone, draws it along and lifts it. */
export async function moveFinger(page: Page, from: Place, to: Place): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: Place[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', from);
  for (let step = 1; step <= STEPS; step += 1) {
    const way = step / STEPS;
    await touch('touchMove', { x: from.x + way * (to.x - from.x), y: from.y + way * (to.y - from.y) });
  }
  await touch('touchEnd');
}
