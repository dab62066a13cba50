import { createHttpReply, type HttpReplyHead } from '../createHttpReply';
import type { Off } from '../off';
import { ABORT, type Describe, decodeFrame, encodeFrame, type Frame, PART, sendAhead } from './frames';

/** What a reply frame says about its call; the last one names an object that answers no more. */
export const REPLY = { result: 0, failure: 1, part: 2, callback: 3, ended: 4 } as const;

/** The number of no object: replies under it concern the caller as a whole. */
export const SESSION = 0;

// Some 20 KB of the values that an import writes.
const VALUES_IN_PART = 1_000;

/** An object on the other side: its number, its methods and its plain members. */
export interface RemoteObject {
  id: number;
  methods: string[];
  members: Record<string, unknown>;
}

interface WaitingCall {
  object: number;
  resolve(value: unknown): void;
  reject(error: unknown): void;
  callbacks: ((...args: unknown[]) => void)[];
  signal?: AbortSignal;
  /** The first rows of a long list. */
  parts: unknown[];
  stopListening?: Off;
}

/**
 * The asking side of all calls. Functions among the arguments are called back, an abort signal ends the call,
 * and a method named "subscribe" returns the function that ends the subscription.
 */
export class CallClient {
  readonly #waiting = new Map<number, WaitingCall>();
  readonly #send: (frame: Frame) => void;
  #lastCall = 0;
  #ended: Error | null = null;

  constructor(send: (frame: Frame) => void) {
    this.#send = send;
  }

  object<T>({ id, methods, members }: RemoteObject): T {
    const object: Record<string, unknown> = { ...members };
    for (const method of methods) {
      object[method] =
        method === 'subscribe'
          ? (run: () => void) => this.#subscribe(id, run)
          : (...args: unknown[]) => this.call(id, method, args);
    }
    return object as T;
  }

  call(object: number, method: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (this.#ended) throw this.#ended;
      const call: WaitingCall = { object, resolve, reject, callbacks: [], parts: [] };
      const id = ++this.#lastCall;
      // An argument left out must stay absent: as JSON it would arrive as null, for which no default holds.
      while (args.length > 0 && args[args.length - 1] === undefined) args.pop();
      const describe: Describe = (value) => {
        if (typeof value === 'function') return ['function', call.callbacks.push(value as () => void) - 1];
        if (!(value instanceof AbortSignal)) return undefined;
        call.signal = value;
        return ['signal', null];
      };
      const last = args[args.length - 1];
      if (Array.isArray(last)) {
        args[args.length - 1] = sendAhead(last, VALUES_IN_PART, (part) =>
          this.#send(encodeFrame(object, id, [PART, part], describe)),
        );
      }
      const frame = encodeFrame(object, id, [method, ...args], describe);
      if (call.signal) {
        if (call.signal.aborted) throw abortReason(call.signal);
        call.stopListening = onAbort(call.signal, (reason) => this.#abort(id, reason));
      }
      this.#waiting.set(id, call);
      this.#send(frame);
    });
  }

  receive(frame: Frame): void {
    const { first: id, second: kind, value: read } = decodeFrame(frame);
    if (kind === REPLY.ended) {
      this.#rejectAll(new Error('The connection is closed'), read(() => undefined) as number);
      return;
    }
    const call = this.#waiting.get(id);
    // A call that was aborted may still be answered.
    if (!call) return;
    const value = read((special, data) => this.#rebuild(special, data, call.signal));
    if (kind === REPLY.part) {
      for (const row of value as unknown[]) call.parts.push(row);
    } else if (kind === REPLY.callback) {
      const [index, ...args] = value as [number, ...unknown[]];
      try {
        call.callbacks[index]?.(...args);
      } catch (error) {
        this.#abort(id, error);
      }
    } else {
      this.#forget(id);
      if (kind === REPLY.failure) call.reject(value);
      else call.resolve(call.parts.length > 0 ? call.parts.concat(value) : value);
    }
  }

  /** Rejects what still waits, and every later call. */
  end(error: Error): void {
    this.#ended = error;
    this.#rejectAll(error);
  }

  #rejectAll(error: Error, object?: number): void {
    for (const [id, call] of this.#waiting) {
      if (object !== undefined && call.object !== object) continue;
      this.#forget(id);
      call.reject(error);
    }
  }

  #forget(id: number): void {
    this.#waiting.get(id)?.stopListening?.();
    this.#waiting.delete(id);
  }

  #abort(id: number, reason: unknown): void {
    const call = this.#waiting.get(id);
    if (!call) return;
    this.#forget(id);
    call.reject(reason);
    this.#send(encodeFrame(call.object, id, [ABORT, reason], () => undefined));
  }

  /** A call whose outcome concerns nobody. */
  #tell(object: number, method: string, args: unknown[]): void {
    this.call(object, method, args).catch(() => {});
  }

  #subscribe(object: number, run: (...args: unknown[]) => void): Off {
    const ended = new AbortController();
    // A listener's own fault is no reason to end the subscription.
    const guarded = (...args: unknown[]) => queueMicrotask(() => !ended.signal.aborted && run(...args));
    this.#tell(object, 'subscribe', [guarded, ended.signal]);
    return () => ended.abort();
  }

  #rebuild(kind: string, data: unknown, signal: AbortSignal | undefined): unknown {
    if (kind === 'object') return this.object(data as RemoteObject);
    if (kind !== 'reply') throw new Error(`Nothing can be rebuilt from "${kind}"`);
    const { body, ...head } = data as HttpReplyHead & { body: number | null };
    return createHttpReply(head, body === null ? null : this.#stream(body, signal));
  }

  /** Pulls one piece at a time; the signal of the request governs its body too. */
  #stream(id: number, signal: AbortSignal | undefined): ReadableStream<Uint8Array> {
    let stopListening: Off | undefined;
    return new ReadableStream<Uint8Array>(
      {
        start: (controller) => {
          if (!signal) return;
          stopListening = onAbort(signal, (reason) => {
            controller.error(reason);
            this.#tell(id, 'close', [reason]);
          });
        },
        pull: async (controller) => {
          let piece: unknown;
          try {
            piece = await this.call(id, 'read', []);
          } finally {
            if (!piece) stopListening?.();
          }
          if (signal?.aborted) return;
          if (piece) return controller.enqueue(piece as Uint8Array);
          this.#tell(id, 'close', []);
          controller.close();
        },
        cancel: (reason) => {
          stopListening?.();
          this.#tell(id, 'close', [reason]);
        },
      },
      { highWaterMark: 0 },
    );
  }
}

/** Errors pass through as they are: callers tell by the reason who aborted. */
function abortReason(signal: AbortSignal): unknown {
  return signal.reason instanceof Error
    ? signal.reason
    : new DOMException('The call was aborted', 'AbortError');
}

function onAbort(signal: AbortSignal, run: (reason: unknown) => void): Off {
  const listener = () => run(abortReason(signal));
  signal.addEventListener('abort', listener, { once: true });
  return () => signal.removeEventListener('abort', listener);
}
