// The relay alone in a process, so that its time and memory are nobody else's. Runs with --expose-gc.
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { createMediaRelay } from '../../host/media/createMediaRelay';

export interface RelayUsage {
  /** Milliseconds of a core so far. */
  busy: number;
  megabytes: number;
}

export interface RelayCalls {
  port(): Promise<number>;
  open(url: string): Promise<{ id: string; address: string }>;
  close(id: string): Promise<void>;
  usage(): Promise<RelayUsage>;
}

const relay = createMediaRelay();
/**
 * The signal is never aborted, so the page lasts as long as the process.
 */
const page = relay.forPage(new AbortController().signal);
const server = createServer((request, response) => void relay.answer(request, response));
// Port 0 lets the system pick a free one. The promise below is made in the same tick, before the
// event can fire, and port can wait for it however late it is asked.
server.listen(0, '127.0.0.1');
const listening = once(server, 'listening');

const calls: RelayCalls = {
  async port() {
    await listening;
    return (server.address() as AddressInfo).port;
  },
  open: (url) => page.open(randomUUID(), { url, contentType: 'auto' }),
  close: page.close,
  async usage() {
    // Processor time comes in microseconds, so 1,500,000 become 1,500 ms. It is read before the
    // collection, which clears garbage away so that it weighs less on the memory figure.
    const { user, system } = process.cpuUsage();
    globalThis.gc?.();
    return { busy: (user + system) / 1000, megabytes: process.memoryUsage.rss() / 1e6 };
  },
};

process.on(
  'message',
  async ({ call, name, value }: { call: number; name: keyof RelayCalls; value: string }) => {
    process.send?.({ call, result: await calls[name](value) });
  },
);
// Without this the listening server would keep the process alive after the bench has gone.
process.on('disconnect', () => process.exit());
