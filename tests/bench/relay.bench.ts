/*
 * Starts a provider here and the relay in a child process, then plays a 10 Mbit/s stream through
 * it. It times the first byte with and without the relay, takes the processor time of ten seconds
 * and the memory over ten minutes played at tenfold speed, and watches how soon connections
 * disappear after zaps. The phases share one relay and one provider, so streams have to be closed
 * before the connections are counted.
 */
import { fork } from 'node:child_process';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { startProviderServer } from '../provider/startProviderServer';
import type { Figure } from './Bench';
import { bestOf } from './bestOf';
import type { RelayCalls } from './relayProcess';
import relayProcess from './relayProcess.ts?thread';

const CHANNEL = 'Transport stream at 10 Mbit/s';
const CARRIED_MS = 10_000;
const LIVE_MINUTES = 10;
const SPEED = 10;
const ZAPS = 10;
const ZAP_MS = 200;
/** In which a stream has to end. */
const END_MS = 500;

/** What carrying streams costs the host, whatever plays them. */
export default async function measureRelay(): Promise<Figure[]> {
  const provider = await startProviderServer({ hasStreamsToTry: true });
  await provider.streams.prepare(CHANNEL);
  const url = provider.addressOf(CHANNEL);
  const relay = startRelay();
  const origin = `http://127.0.0.1:${await relay.port()}`;

  async function play(): Promise<{ id: string; carried: Promise<void> }> {
    const { id, address } = await relay.open(url);
    const response = await fetch(origin + address);
    // The promise is put in an object, as an async function that returned it alone would wait for
    // the end of the stream.
    return { id, carried: readAll(response) };
  }

  async function untilOpen(connections: number): Promise<number> {
    const start = performance.now();
    // Counts at the provider, so a stream is gone only when the relay has let go of its source.
    while (provider.streams.connections.length !== connections) await delay(5);
    return performance.now() - start;
  }

  async function firstByte(): Promise<number> {
    const start = performance.now();
    const { id, address } = await relay.open(url);
    await readFirst(await fetch(origin + address));
    const took = performance.now() - start;
    // Closed after the clock has been read, so that only opening and the first byte count.
    await relay.close(id);
    return took;
  }

  async function firstByteDirectly(): Promise<number> {
    const start = performance.now();
    await readFirst(await fetch(url));
    return performance.now() - start;
  }

  try {
    const first = await bestOf(10, { took: firstByte, floor: firstByteDirectly });

    const stream = await play();
    // The first second is left out, so that starting the stream is not in the processor time.
    await delay(1_000);
    const idle = await relay.usage();
    await delay(CARRIED_MS);
    const busy = (await relay.usage()).busy - idle.busy;

    provider.streams.speed = SPEED;
    // At speed 10 a minute of the stream passes in 6,000 ms. One such minute goes by before the
    // first reading of the memory, then ten more, which take 60 s.
    const minute = 60_000 / SPEED;
    await delay(minute);
    const before = await relay.usage();
    await delay(LIVE_MINUTES * minute);
    const after = await relay.usage();
    provider.streams.speed = 1;
    await relay.close(stream.id);
    await stream.carried;

    let last = await play();
    // The stream before the loop and the nine in it make ten. Each is closed before the next is
    // opened, so one is left at the end.
    for (let zap = 1; zap < ZAPS; zap++) {
      await delay(ZAP_MS);
      await relay.close(last.id);
      last = await play();
    }
    const leftOne = await untilOpen(1);
    await relay.close(last.id);
    const leftNone = await untilOpen(0);

    return [
      { what: 'first byte of a live stream / without the relay', ...first },
      { what: '10 Mbit/s / one core', took: busy, floor: CARRIED_MS, limit: 0.05 },
      {
        what: 'memory after ten minutes of it / before',
        took: after.megabytes,
        unit: 'MB',
        floor: before.megabytes,
        limit: 1.1,
      },
      { what: 'ten zaps leave one connection / half a second', took: leftOne, floor: END_MS, limit: 1 },
      { what: 'closing it leaves none / half a second', took: leftNone, floor: END_MS, limit: 1 },
    ];
  } finally {
    relay.kill();
    await provider.close();
  }
}

/**
 * Turns messages to the child process into calls that return promises. Each call gets a number,
 * the answer carries it back, and the map finds the promise that waits for it, so answers may come
 * in any order.
 */
function startRelay(): RelayCalls & { kill(): void } {
  const child = fork(fileURLToPath(relayProcess), { execArgv: ['--expose-gc'] });
  const waiting = new Map<number, (result: never) => void>();
  let last = 0;
  child.on('message', ({ call, result }: { call: number; result: never }) => {
    waiting.get(call)?.(result);
    waiting.delete(call);
  });
  const ask = (name: string) => (value?: string) =>
    new Promise<never>((resolve) => {
      waiting.set(++last, resolve);
      child.send({ call: last, name, value });
    });
  return {
    port: ask('port'),
    open: ask('open'),
    close: ask('close'),
    usage: ask('usage'),
    kill: () => void child.kill(),
  };
}

async function readFirst(response: Response): Promise<void> {
  const reader = response.body!.getReader();
  await reader.read();
  // Gives the rest of the stream up; a live one would otherwise go on after its first bytes.
  await reader.cancel();
}

/** Until the stream ends or breaks off. */
async function readAll(response: Response): Promise<void> {
  const reader = response.body!.getReader();
  // A stream that breaks off ends this quietly. Nobody awaits the promises of the zapped streams,
  // so a rejection there would be unhandled.
  try {
    while (!(await reader.read()).done) {}
  } catch {
    // The relay has closed it.
  }
}
