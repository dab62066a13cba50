/**
 * The frames that carry calls between the page, the host and the host's threads. A frame is JSON text; what
 * JSON cannot carry is taken out of the value and travels beside it, and bytes follow the text as they are.
 *
 *   call   [object, call, [method, ...arguments], extras?]
 *   reply  [call, kind, value, extras?]
 *
 * The first member is a number, so that the host passes a frame on to the thread that serves the object
 * without parsing it.
 */
export type Frame = string | Uint8Array<ArrayBuffer>;

export interface ReadFrame {
  first: number;
  second: number;
  /** Puts back what was taken out; called once. */
  value(rebuild: Rebuild): unknown;
}

/** The method of a call frame that brings only the beginning of the last argument, a long list. */
export const PART = '';

/** The method of a frame that ends the call of its number, wherever that runs; the reason is its argument. */
export const ABORT = '!';

/** What stood at `path` in the value and is no JSON. */
type Extra = [path: (string | number)[], kind: string, data: unknown];

/** Gives kind and data of something that is not plain data, and nothing for what is. */
export type Describe = (value: object) => [kind: string, data: unknown] | undefined;
export type Rebuild = (kind: string, data: unknown) => unknown;

const TEXT_START = 0x5b; // "["
const COUNT_START = 0x2b; // "+"
const BYTES_HEADER = 8;
const NO_BYTES = new Uint8Array();
const encoder = new TextEncoder();
const decoder = new TextDecoder();

export function encodeFrame(first: number, second: number, value: unknown, describe: Describe): Frame {
  if (value === undefined) return `[${first},${second}]`;
  const extras: Extra[] = [];
  const attachments: Uint8Array[] = [];
  const plain = takeOut(value, extras, (special) => {
    if (special instanceof Uint8Array) {
      attachments.push(special);
      return ['bytes', special.length];
    }
    if (special instanceof Error) return ['error', describeError(special)];
    return describe(special);
  });
  const text = JSON.stringify(extras.length > 0 ? [first, second, plain, extras] : [first, second, plain]);
  return attachments.length > 0 ? joinBytes(encoder.encode(text), attachments) : text;
}

export function decodeFrame(frame: Frame): ReadFrame {
  let text: string;
  let attached: Uint8Array = NO_BYTES;
  if (typeof frame === 'string') text = frame;
  else if (frame[0] === TEXT_START) text = decoder.decode(frame);
  else {
    const end = BYTES_HEADER + new DataView(frame.buffer, frame.byteOffset).getUint32(4, true);
    text = decoder.decode(frame.subarray(BYTES_HEADER, end));
    attached = frame.subarray(end);
  }
  const [first, second, value, extras] = JSON.parse(text) as [number, number, unknown, Extra[] | undefined];
  return {
    first,
    second,
    value: (rebuild) => (extras ? putBack(value, extras, attached, rebuild) : value),
  };
}

/**
 * Sends a long list ahead in parts and returns what is left of it. The other side works on each part while the
 * next is under way, and none of them holds up a key press.
 */
export function sendAhead(list: unknown[], most: number, send: (part: unknown[]) => void): unknown[] {
  let start = 0;
  for (; list.length - start > most; start += most) send(list.slice(start, start + most));
  return start === 0 ? list : list.slice(start);
}

/** What the page handles without delay, and never half a letter. One message of many megabytes would hold it up. */
const MESSAGES = /.{1,65536}/gsu;
const LONGEST_MESSAGE = 65_536;

/** Sends a long text in several messages, after one that says how many follow. */
export function sendInMessages(frame: Frame, send: (message: Frame) => void): void {
  const isLong = typeof frame === 'string' && frame.length > LONGEST_MESSAGE;
  const messages = (isLong && frame.match(MESSAGES)) || [frame];
  if (isLong) send(`+${messages.length}`);
  for (const message of messages) send(message);
}

/** Makes frames of such messages again. Node.js brings texts as the buffers that they came in. */
export function joinMessages(receive: (frame: Frame) => void): (message: Frame) => void {
  let text = '';
  let missing = 0;
  return (message) => {
    if (missing > 0) {
      text += message;
      missing -= 1;
      if (missing > 0) return;
      message = text;
      text = '';
    } else if (message[0] === '+' || message[0] === COUNT_START) {
      missing = Number(`${message}`);
      return;
    }
    receive(message);
  };
}

/** The number that a frame begins with. */
export function firstNumber(frame: Uint8Array): number {
  const start = frame[0] === TEXT_START ? 1 : BYTES_HEADER + 1;
  let number = 0;
  for (let at = start; ; at++) {
    const digit = (frame[at] ?? 0) - 0x30;
    if (digit < 0 || digit > 9) return number;
    number = number * 10 + digit;
  }
}

/** Returns `value` itself when all of it is plain, else a copy with gaps. */
function takeOut(value: unknown, extras: Extra[], describe: Describe): unknown {
  if (typeof value === 'number') {
    if (Number.isFinite(value)) return value;
    extras.push([[], 'number', String(value)]);
    return null;
  }
  if ((typeof value !== 'object' && typeof value !== 'function') || value === null) return value;
  const special = describe(value);
  if (special) {
    extras.push([[], ...special]);
    return null;
  }
  if (Array.isArray(value)) {
    let copy: unknown[] | undefined;
    for (let index = 0; index < value.length; index++) {
      const known = extras.length;
      const member = takeOut(value[index], extras, describe);
      if (extras.length === known) continue;
      for (let at = known; at < extras.length; at++) extras[at]?.[0].unshift(index);
      copy ??= value.slice();
      copy[index] = member;
    }
    return copy ?? value;
  }
  let copy: Record<string, unknown> | undefined;
  for (const key in value) {
    const known = extras.length;
    const member = takeOut((value as Record<string, unknown>)[key], extras, describe);
    if (extras.length === known) continue;
    for (let at = known; at < extras.length; at++) extras[at]?.[0].unshift(key);
    copy ??= { ...value };
    copy[key] = member;
  }
  if (Object.getPrototypeOf(value) === null) extras.push([[], 'record', null]);
  return copy ?? value;
}

function putBack(value: unknown, extras: Extra[], attached: Uint8Array, rebuild: Rebuild): unknown {
  let read = 0;
  const rebuildOne = (kind: string, data: unknown, present: unknown) => {
    switch (kind) {
      case 'bytes':
        read += data as number;
        return attached.subarray(read - (data as number), read);
      case 'number':
        return Number(data);
      case 'error':
        return rebuildError(data as ErrorData);
      case 'record':
        return Object.setPrototypeOf(present, null);
      default:
        return rebuild(kind, data);
    }
  };
  const root = { value };
  for (const [path, kind, data] of extras) {
    let holder = root as Record<string | number, unknown>;
    let key: string | number = 'value';
    for (const step of path) {
      holder = holder[key] as Record<string | number, unknown>;
      key = step;
    }
    holder[key] = rebuildOne(kind, data, holder[key]);
  }
  return root.value;
}

interface ErrorData {
  name: string;
  message: string;
  code?: unknown;
  status?: unknown;
  cause?: unknown;
  causeIsError?: boolean;
}

function describeError(error: Error): ErrorData {
  const { name, message, code, status, cause } = error as Error & { code?: unknown; status?: unknown };
  const data: ErrorData = { name, message, code, status };
  if (cause instanceof Error) return { ...data, cause: describeError(cause), causeIsError: true };
  return cause === undefined ? data : { ...data, cause: String(cause) };
}

function rebuildError({ name, message, code, status, cause, causeIsError }: ErrorData): Error {
  const error = new Error(message);
  const members = { name, code, status, cause: causeIsError ? rebuildError(cause as ErrorData) : cause };
  for (const [key, value] of Object.entries(members)) {
    if (value === undefined || value === null) continue;
    Object.defineProperty(error, key, { value, configurable: true, writable: true });
  }
  return error;
}

function joinBytes(text: Uint8Array, attachments: Uint8Array[]): Uint8Array<ArrayBuffer> {
  const length = attachments.reduce((sum, bytes) => sum + bytes.length, BYTES_HEADER + text.length);
  const frame = new Uint8Array(length);
  new DataView(frame.buffer).setUint32(4, text.length, true);
  frame.set(text, BYTES_HEADER);
  let offset = BYTES_HEADER + text.length;
  for (const bytes of attachments) {
    frame.set(bytes, offset);
    offset += bytes.length;
  }
  return frame;
}
