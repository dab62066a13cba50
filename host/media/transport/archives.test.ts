import { randomUUID } from 'node:crypto';
import { BufferSource, EncodedPacketSink, Input, MP4 } from 'mediabunny';
import { expect, test } from 'vitest';
import type { ComesOnce } from '../../../src/native/mediaRelay';
import type { ArchiveName } from '../../../tests/media/archivesToTry';
import { startTestRelay } from '../../../tests/stage/startTestRelay';

const TIMEOUT = { timeout: 600_000 };
const MINUTES = 10;
const SECONDS = MINUTES * 60;
/** Of pictures that lean on each other, the first and the last may come alone. */
const MOST_SECONDS_BETWEEN = 0.2;

async function startArchive(name: ArchiveName) {
  const { provider, page, get } = await startTestRelay();
  const address = `/timeshift/anna/blue%20kettle/${MINUTES}/2026-01-01:10-00/${provider.idOf(name)}.ts`;
  const url = provider.origin + address;
  // The provider makes the channel when somebody first asks for it.
  await fetch(url, { method: 'HEAD' });
  provider.requests.length = 0;
  return {
    provider,
    get,
    close: (id: string) => page.close(id),
    open: (duration?: number) => page.open(randomUUID(), { url, contentType: 'auto', duration }),
  };
}

/** When the pictures are shown of what the relay sends, in order. */
async function picturesIn(film: ArrayBuffer): Promise<number[]> {
  const input = new Input({ formats: [MP4], source: new BufferSource(film) });
  const picture = await input.getPrimaryVideoTrack();
  const times: number[] = [];
  for await (const { timestamp } of new EncodedPacketSink(picture!).packets()) times.push(timestamp);
  return times.sort((one, other) => one - other);
}

test.each<[ArchiveName, { measured: number; end: number }]>([
  // The bytes tell its length, which is not as exact.
  ['Archive whose clock jumps', { measured: SECONDS, end: SECONDS }],
  ['Archive cut within a packet', { measured: SECONDS, end: SECONDS }],
  ['Archive that ends early', { measured: SECONDS - 7, end: SECONDS - 7 }],
])('"%s" plays from any place to its end, with one connection for each', TIMEOUT, async (name, expected) => {
  const { provider, open, close, get } = await startArchive(name);
  const unknown = await open(0);
  expect(unknown).toMatchObject({ isLive: false, form: 'transport-stream' });
  expect(Math.abs(unknown.duration - expected.measured)).toBeLessThan(10);
  await close(unknown.id);

  provider.requests.length = 0;
  const { address, duration } = await open(SECONDS);
  expect(duration).toBe(SECONDS);
  // The clock jumps on the way.
  for (const from of [0, 200]) {
    const pictures = await picturesIn(await (await get(`${address}?from=${from}`)).arrayBuffer());
    expect(provider.requests.length).toBeLessThanOrEqual(1);
    provider.requests.length = 0;
    expect(pictures[0]).toBeLessThanOrEqual(from + MOST_SECONDS_BETWEEN);
    expect(pictures[0]).toBeGreaterThan(from - 13);
    expect(Math.abs(pictures.at(-1)! - expected.end)).toBeLessThan(3);
    const steps = pictures.slice(1).map((time, index) => time - pictures[index]!);
    expect(Math.max(...steps)).toBeLessThan(MOST_SECONDS_BETWEEN);
  }
  // Behind the jump, and behind the last whole picture.
  for (const from of [450, SECONDS - 1]) {
    const pictures = await picturesIn(await (await get(`${address}?from=${from}`)).arrayBuffer());
    expect(pictures[0]).toBeLessThanOrEqual(from);
    expect(pictures[0]).toBeGreaterThan(from - 30);
  }
});

test.each<[ArchiveName, ComesOnce]>([
  ['Archive without a length', true],
  ['Archive without ranges', 'whole'],
])('"%s" is read once, and told from live television by the guide', TIMEOUT, async (name, comesOnce) => {
  const { provider, open, close, get } = await startArchive(name);
  provider.streams.account.connectionLimit = 1;
  const live = await open();
  expect(live).toMatchObject({ isLive: true, duration: 0 });
  await close(live.id);

  provider.requests.length = 0;
  const { address, ...media } = await open(SECONDS);
  expect(media).toMatchObject({ isLive: false, comesOnce, duration: SECONDS });
  const reader = (await get(`${address}?from=0`)).body!.getReader();
  for (let bytes = 0; bytes < 1_000_000; ) bytes += (await reader.read()).value!.length;
  await reader.cancel();
  // What has arrived lately is there once more.
  const pictures = await picturesIn(await (await get(`${address}?from=10`)).arrayBuffer());
  expect(pictures[0]).toBeLessThanOrEqual(10);
  expect(pictures[0]).toBeGreaterThan(7);
  expect(Math.abs(pictures.at(-1)! - SECONDS)).toBeLessThan(1);
  expect(provider.requests.length).toBe(1);
});

test.each<ArchiveName>(['Archive in minutes', 'Archive that begins anew'])(
  '"%s" is read once: no part of it begins where it should',
  TIMEOUT,
  async (name) => {
    const { open } = await startArchive(name);
    expect(await open(SECONDS)).toMatchObject({ isLive: false, comesOnce: 'whole', duration: SECONDS });
  },
);
