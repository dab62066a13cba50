import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { encode } from '../../../tests/media/encode';
import { mediaFile } from '../../../tests/media/mediaFile';
import { TransportProbe } from './TransportProbe';

/** As European senders write it: each sound says by a descriptor what it is. */
const recording = mediaFile(() =>
  encode({
    seconds: 5,
    picture: { title: 'Many sounds', codec: 'h264' },
    sounds: [{ codec: 'ac3' }, { codec: 'mp2' }, { codec: 'mp3' }],
    outputArguments: [
      ...['-mpegts_flags', 'system_b', '-muxrate', '4M'],
      ...['-metadata:s:a:0', 'language=ger', '-metadata:s:a:1', 'language=eng'],
    ],
    output: 'sounds.ts',
  }),
);

test('tells the tracks apart, wherever one tunes in and however the stream is cut', {
  timeout: 600_000,
}, async () => {
  const stream = await readFile(await recording());
  for (const [start, size] of [
    [0, stream.length],
    [100_003, 1],
    [77, 1316],
    [50_000, 4096],
  ] as const) {
    const probe = new TransportProbe();
    for (let at = start; !probe.isComplete && at < stream.length; at += size) {
      probe.push(stream.subarray(at, at + size));
    }
    expect(probe.tracks, `from ${start} by ${size}`).toEqual({
      videoTracks: [
        { number: 0, codec: expect.stringMatching(/^avc1\./), width: 640, height: 360, isInterlaced: false },
      ],
      audioTracks: [
        { number: 0, codec: 'ac-3', language: 'ger' },
        { number: 1, codec: 'mp2', language: 'eng' },
        { number: 2, codec: 'mp3' },
      ],
      subtitleTracks: [],
    });
  }
});

test('noise is no transport stream, and does no harm', () => {
  const probe = new TransportProbe();
  for (let seed = 1; seed < 400; seed++) {
    const noise = Buffer.from(Array.from({ length: 1880 }, (_, index) => (index * index * seed) % 251));
    // With the marks of packets the noise passes for one.
    for (let at = 0; at < noise.length; at += 188) noise.set([0x47, 0x40, seed % 2], at);
    probe.push(noise);
  }
  expect(probe.tracks).toMatchObject({ videoTracks: [] });
});
