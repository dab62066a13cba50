import type { StreamedHttpReply } from '../../src/native/createHttpReply';
import { REPLY, type RemoteObject, SESSION } from '../../src/native/host/CallClient';
import {
  ABORT,
  decodeFrame,
  encodeFrame,
  type Frame,
  firstNumber,
  PART,
  sendAhead,
} from '../../src/native/host/frames';
import { methodsOf } from './methodsOf';
import { PulledBody } from './PulledBody';
import { ThreadObject } from './ThreadObject';

type Methods = Record<string, ((...args: unknown[]) => unknown) | undefined>;

function isStreamedReply(result: object): result is StreamedHttpReply {
  return 'body' in result && 'json' in result;
}

// Some 50 KB of an ordinary list.
const ROWS_IN_PART = 250;

/** The answering side of all calls of one caller. Calls on one object start in the order in which they came. */
export class CallServer {
  readonly #objects = new Map<number, object>();
  /** To these, "close" is a method like any other. */
  readonly #lasting = new Set<object>();
  readonly #running = new Map<number, AbortController>();
  /** The beginnings of long arguments, by call. */
  readonly #ahead = new Map<number, unknown[]>();
  readonly #send: (frame: Frame) => void;
  readonly #only: object | undefined;
  #lastObject = SESSION;
  #closed = false;

  /** With `only`, that one object answers every call, whatever number its caller knows it by. */
  constructor(send: (frame: Frame) => void, only?: object) {
    this.#send = send;
    this.#only = only;
  }

  /** Makes an object callable as long as the caller is there. */
  offerLasting(object: object): RemoteObject {
    this.#lasting.add(object);
    return this.offer(object);
  }

  /** Makes an object callable until its "close" was called or the caller goes. */
  offer(object: object): RemoteObject {
    // What is ready only after the caller has gone would stay open for ever.
    if (this.#closed) void (object as Methods).close?.();
    const id = ++this.#lastObject;
    this.#objects.set(id, object);
    if (object instanceof ThreadObject) {
      object.connect(this.#send);
      object.ended.then(() => {
        this.#objects.delete(id);
        if (!this.#closed) this.#reply(SESSION, REPLY.ended, id);
      });
      return { id, methods: object.methods, members: {} };
    }
    // Whoever only looks at the status of a reply never closes its body.
    if (object instanceof PulledBody) object.ended.then(() => this.#objects.delete(id));
    const members = Object.entries(object).filter(([, member]) => typeof member !== 'function');
    return { id, methods: methodsOf(object), members: Object.fromEntries(members) };
  }

  receive(frame: Frame): void {
    if (typeof frame !== 'string') {
      const target = this.#objects.get(firstNumber(frame));
      if (target instanceof ThreadObject) {
        target.forward(frame);
        return;
      }
    }
    const { first: id, second: call, value: read } = decodeFrame(frame);
    try {
      const [method, ...args] = read((kind, data) => this.#rebuild(call, kind, data)) as [
        string,
        ...unknown[],
      ];
      if (method === ABORT) {
        this.#running.get(call)?.abort(args[0]);
        return;
      }
      const ahead = this.#ahead.get(call) ?? [];
      if (method === PART) {
        this.#ahead.set(call, ahead.concat(args[0]));
        return;
      }
      if (this.#ahead.delete(call)) args.push(ahead.concat(args.pop()));
      const result = this.#run(id, method, args);
      if (result instanceof Promise) {
        result.then(
          (value) => this.#answer(call, value),
          (error) => this.#fail(call, error),
        );
      } else this.#answer(call, result);
    } catch (error) {
      this.#fail(call, error);
    }
  }

  /** Ends all that the caller left open. */
  async close(): Promise<void> {
    this.#closed = true;
    for (const running of this.#running.values()) running.abort(new Error('The caller has gone'));
    const open = [...this.#objects.values()].filter((object) => !this.#lasting.has(object)) as Methods[];
    this.#objects.clear();
    await Promise.allSettled(open.map(async (object) => object.close?.()));
  }

  #run(id: number, method: string, args: unknown[]): unknown {
    const object = (this.#only ?? this.#objects.get(id)) as Methods | undefined;
    if (typeof object?.[method] !== 'function') throw new Error(`Nothing here answers "${method}"`);
    if (method === 'close' && !this.#lasting.has(object)) this.#objects.delete(id);
    if (method !== 'subscribe') return object[method]?.(...args);
    const [run, ended] = args as [unknown, AbortSignal];
    const off = object.subscribe?.(run) as () => void;
    return new Promise<void>((resolve) => {
      ended.addEventListener('abort', () => resolve(off()), { once: true });
    });
  }

  #answer(call: number, value: unknown): void {
    this.#running.delete(call);
    const rest = Array.isArray(value)
      ? sendAhead(value, ROWS_IN_PART, (part) => this.#reply(call, REPLY.part, part))
      : value;
    try {
      this.#reply(call, REPLY.result, rest);
    } catch (error) {
      this.#fail(call, error);
    }
  }

  #fail(call: number, error: unknown): void {
    this.#running.delete(call);
    this.#reply(call, REPLY.failure, error instanceof Error ? error : new Error(String(error)));
  }

  #reply(call: number, kind: number, value: unknown): void {
    this.#send(
      encodeFrame(call, kind, value, (member) => (member === value ? this.#describe(member) : undefined)),
    );
  }

  /** Only a result as a whole can be an object with methods; what lies inside is data. */
  #describe(result: object): [string, unknown] | undefined {
    if (Array.isArray(result)) return undefined;
    if (isStreamedReply(result)) {
      const { status, url, headers, body } = result;
      return [
        'reply',
        { status, url, headers: [...headers], body: body && this.offer(new PulledBody(body)).id },
      ];
    }
    if (result instanceof ThreadObject || methodsOf(result).length > 0) return ['object', this.offer(result)];
    return undefined;
  }

  #rebuild(call: number, kind: string, data: unknown): unknown {
    const running = this.#running.get(call) ?? new AbortController();
    this.#running.set(call, running);
    if (kind === 'signal') return running.signal;
    if (kind !== 'function') throw new Error(`Nothing can be rebuilt from "${kind}"`);
    return (...args: unknown[]) => {
      // What the caller's function has thrown ends the call from here.
      running.signal.throwIfAborted();
      this.#reply(call, REPLY.callback, [data, ...args]);
    };
  }
}
