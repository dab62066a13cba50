import { setTimeout as delay } from 'node:timers/promises';

/** @typedef {import('./BrowserPipe.mjs').BrowserPipe} BrowserPipe */

/** A television is watched from three metres: its picture counts as so many lines, however many dots it has. */
export const TV_LINES = 540;

/** The height of the largest picture of 16:9 that the screen holds. */
const LINES = 'Math.min(screen.height, (screen.width * 9) / 16)';

/** A page that fails so soon again would go on failing. */
const CRASH_PAUSE_MS = 60_000;

/**
 * Gives the page its scale where the browser's own would hold for the page or for what that is told of the screen, never
 * for both.
 * @param {BrowserPipe} pipe
 */
export async function enlargePage(pipe) {
  const { value, sessionId } = await waitForPage(
    pipe,
    `screen.height && [${LINES}, screen.width, screen.height, devicePixelRatio]`,
  );
  const [lines, width, height, dots] = value;
  const scale = lines / TV_LINES;
  const size = { width: Math.round(width / scale), height: Math.round(height / scale) };
  await pipe.ask(
    'Emulation.setDeviceMetricsOverride',
    {
      ...size,
      screenWidth: size.width,
      screenHeight: size.height,
      deviceScaleFactor: dots * scale,
      scale,
      mobile: false,
      // The browser would cut the page to the smaller size.
      dontSetVisibleSize: true,
    },
    sessionId,
  );
}

/**
 * @param {BrowserPipe} pipe
 * @returns {Promise<number>} the height in dots of the largest picture of 16:9 that the screen holds
 */
export async function measureScreen(pipe) {
  const { value } = await waitForPage(pipe, `Math.round(${LINES} * devicePixelRatio)`);
  return value;
}

/**
 * On a Mac, a browser lives on without a window.
 * @param {BrowserPipe} pipe
 */
export function endWithWindow(pipe) {
  const pages = new Set();
  pipe.on('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
    if (type === 'page') pages.add(targetId);
  });
  pipe.on('Target.targetDestroyed', ({ targetId }) => {
    if (pages.delete(targetId) && pages.size === 0) pipe.ask('Browser.close');
  });
}

/**
 * A page that has failed, mostly for want of memory, leaves people before one of the browser's own, which tells them little.
 * @param {BrowserPipe} pipe
 */
export async function reloadAfterCrash(pipe) {
  let crashedAt = Number.NEGATIVE_INFINITY;
  pipe.on('Target.targetCrashed', async ({ targetId }) => {
    const isRepeated = Date.now() - crashedAt < CRASH_PAUSE_MS;
    crashedAt = Date.now();
    if (isRepeated) return;
    const { sessionId } = await pipe.ask('Target.attachToTarget', { targetId, flatten: true });
    await pipe.ask('Page.reload', {}, sessionId);
  });
  await pipe.ask('Target.setDiscoverTargets', { discover: true });
}

/**
 * The page hides the arrow, but the browser looks at that only when a mouse moves: it is told of one as soon as a page is
 * drawn, and again whenever that is loaded anew.
 * @param {BrowserPipe} pipe
 */
export async function hideArrow(pipe) {
  async function moveMouse() {
    const { sessionId } = await waitForPage(pipe, 'document.getElementById("root")?.childElementCount');
    await pipe.ask('Input.dispatchMouseEvent', { type: 'mouseMoved', x: 0, y: 0 }, sessionId);
    return sessionId;
  }
  const sessionId = await moveMouse();
  pipe.on('Page.loadEventFired', moveMouse);
  await pipe.ask('Page.enable', {}, sessionId);
}

/**
 * Looks at the page until the expression gives something other than 0 or nothing.
 * @param {BrowserPipe} pipe
 * @param {string} expression
 * @returns {Promise<{ value: any, sessionId: string }>}
 */
async function waitForPage(pipe, expression) {
  for (;;) {
    // The browser answers before its window is there.
    const targetId = await pipe.findPage();
    const { sessionId } = targetId
      ? await pipe.ask('Target.attachToTarget', { targetId, flatten: true })
      : {};
    const { result } = sessionId
      ? await pipe.ask('Runtime.evaluate', { expression, returnByValue: true }, sessionId)
      : {};
    if (result?.value) return { value: result.value, sessionId };
    if (sessionId) await pipe.ask('Target.detachFromTarget', { sessionId });
    await delay(100);
  }
}
