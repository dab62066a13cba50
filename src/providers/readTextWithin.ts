import type { HttpReply } from '../native/httpClient';

/** The text of a reply; `null` when it is longer than that, whatever length it announced. The rest is not read. */
export async function readTextWithin(reply: HttpReply, maxBytes: number): Promise<string | null> {
  if (Number(reply.headers.get('Content-Length')) > maxBytes) {
    reply.body?.cancel().catch(() => {});
    return null;
  }
  if (!reply.body) {
    const text = await reply.text();
    return new TextEncoder().encode(text).length > maxBytes ? null : text;
  }
  const reader = reply.body.getReader();
  const decoder = new TextDecoder();
  let received = 0;
  let text = '';
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return text + decoder.decode();
    received += value.length;
    if (received > maxBytes) {
      reader.cancel().catch(() => {});
      return null;
    }
    text += decoder.decode(value, { stream: true });
  }
}
