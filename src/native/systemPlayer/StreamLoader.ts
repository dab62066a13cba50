import type Mpegts from 'mpegts.js';
import { LIVE_FROM } from '../media/liveFrom';

const [IDLE, CONNECTING, BUFFERING, FAILED, COMPLETE] = [0, 1, 2, 3, 4];
const nobody = () => {};

/** Reads a stream for the library. Its own loader goes on reading for a while after it was told to end. */
export class StreamLoader implements Mpegts.BaseLoader {
  readonly type = 'relay';
  readonly needStashBuffer = false;
  readonly _needStash = false;
  readonly #end = new AbortController();
  _status = IDLE;
  onContentLengthKnown: Mpegts.BaseLoader['onContentLengthKnown'] = nobody;
  onURLRedirect: Mpegts.BaseLoader['onURLRedirect'] = nobody;
  onDataArrival: Mpegts.BaseLoader['onDataArrival'] = nobody;
  onError: Mpegts.BaseLoader['onError'] = nobody;
  onComplete: Mpegts.BaseLoader['onComplete'] = nobody;
  /** Gets the second of the stream at which it begins. */
  onBeginning: (second: number) => void = nobody;

  get status(): number {
    return this._status;
  }

  isWorking(): boolean {
    return this._status === CONNECTING || this._status === BUFFERING;
  }

  open({ url }: Mpegts.MediaSegment): void {
    this._status = CONNECTING;
    void this.#read(url);
  }

  abort(): void {
    this._status = COMPLETE;
    this.#end.abort();
  }

  destroy(): void {
    this.abort();
  }

  async #read(url: string): Promise<void> {
    const { signal } = this.#end;
    let received = 0;
    try {
      const reply = await fetch(url, { signal });
      if (!reply.ok || !reply.body) throw new Error('The stream cannot be read');
      this._status = BUFFERING;
      this.onBeginning(Number(reply.headers.get(LIVE_FROM)));
      const reader = reply.body.getReader();
      for (let next = await reader.read(); !next.done; next = await reader.read()) {
        const piece = next.value.buffer;
        received += piece.byteLength;
        if (!signal.aborted) this.onDataArrival(piece, received - piece.byteLength, received);
      }
      if (signal.aborted) return;
      this._status = COMPLETE;
      this.onComplete(0, received - 1);
    } catch {
      if (signal.aborted) return;
      this._status = FAILED;
      this.onError('Exception' as never, { code: -1, msg: '' });
    }
  }
}
