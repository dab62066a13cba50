/*
 * Sends AAC packets with awkward times through SoundGrid into a fragmented MP4 in memory, then has
 * ffprobe list the decoding times and compares each with the time its packet came with. It needs
 * ffprobe on the machine.
 */
import { execFileSync } from 'node:child_process';
import {
  AppendOnlyStreamTarget,
  EncodedAudioPacketSource,
  EncodedPacket,
  Mp4OutputFormat,
  Output,
} from 'mediabunny';
import { expect, test } from 'vitest';
import { SoundGrid } from './SoundGrid';

const RATE = 44_100;
const STEP = 1024 / RATE;
/**
 * At about 23.2 ms each, these make over eleven minutes of sound, so that even a tiny error in
 * each step adds up to more than the 5 ms allowed.
 */
const PACKETS = 30_000;

test.each([
  ['that begins between two samples', (packet: number) => 1250 / 90_000 + packet * STEP],
  ['whose times are whole milliseconds', (packet: number) => Math.round(packet * STEP * 1000) / 1000],
  ['with gaps', (packet: number) => packet * STEP + Math.floor(packet / 1000) * 0.5],
])('sound %s stays where it belongs', async (_, timeOf) => {
  const pieces: Uint8Array[] = [];
  const target = new AppendOnlyStreamTarget(
    new WritableStream({ write: (piece) => void pieces.push(piece) }),
  );
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'fragmented' }), target });
  const source = new EncodedAudioPacketSource('aac');
  output.addAudioTrack(source);
  await output.start();
  const grid = new SoundGrid(RATE);
  const description = Uint8Array.of(0x12, 0x10);
  const decoderConfig = { codec: 'mp4a.40.2', sampleRate: RATE, numberOfChannels: 2, description };
  for (let packet = 0; packet < PACKETS; packet++)
    await source.add(grid.place(new EncodedPacket(new Uint8Array(8), 'key', timeOf(packet), STEP)), {
      decoderConfig,
    });
  await output.finalize();

  const command = ['-v', 'error', '-show_entries', 'packet=dts_time', '-of', 'csv=p=0', '-'];
  const decoded = execFileSync('ffprobe', command, { input: Buffer.concat(pieces) });
  const times = decoded.toString().trim().split('\n').map(Number);
  // Times are matched to packets by their place in the list, so one lost or added packet would
  // make the comparison below meaningless.
  expect(times).toHaveLength(PACKETS);
  // The library itself reads when sound is to be heard. Players go by when it is decoded.
  expect(Math.max(...times.map((time, packet) => Math.abs(time - timeOf(packet))))).toBeLessThan(0.005);
});
