import { clock } from '../native/clock';
import type { HttpReply } from '../native/httpClient';

/**
 * The text of a reply; `null` when it is longer than that, whatever length it announced. The rest is not read. With a
 * time limit it fails when the server has not sent everything by then: some send a byte a second for ever.
 */
export async function readTextWithin(
  reply: HttpReply,
  maxBytes: number,
  timeoutMs?: number,
): Promise<string | null> {
  if (Number(reply.headers.get('Content-Length')) > maxBytes) {
    reply.body?.cancel().catch(() => {});
    return null;
  }
  if (!reply.body) {
    const text = await reply.text();
    return new TextEncoder().encode(text).length > maxBytes ? null : text;
  }
  const reader = reply.body.getReader();
  const cancel = () => reader.cancel().catch(() => {});
  const decoder = new TextDecoder();
  let received = 0;
  let text = '';
  let isOverdue = false;
  const stopTimer =
    timeoutMs &&
    clock.setTimer(() => {
      isOverdue = true;
      cancel();
    }, timeoutMs);
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (isOverdue) throw new Error('The server takes too long for its reply');
      if (done) return text + decoder.decode();
      received += value.length;
      if (received > maxBytes) {
        cancel();
        return null;
      }
      text += decoder.decode(value, { stream: true });
    }
  } finally {
    if (stopTimer) stopTimer();
  }
}
