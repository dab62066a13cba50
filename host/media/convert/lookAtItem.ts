import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { ConvertedItem } from '../../../src/native/playerKit/ConvertedItem';
import { MediaError } from '../MediaError';
import type { RelaySource } from '../RelaySource';
import { describeStream } from './describeStream';
import { inputRules } from './planConversion';
import { readDescription } from './readDescription';

const run = promisify(execFile);

const QUESTIONS = ['-show_streams', '-show_programs', '-show_chapters', '-show_format', '-of', 'json'];
/** Playlists with many qualities name all tracks of each. */
const MOST_BYTES = 16 * 1024 * 1024;

/**
 * Many accounts allow but one connection: what has no end is read from that which the relay has already, and the relay
 * finds the places of a recorded transport stream with fewer of them.
 */
export const isPiped = ({ media }: RelaySource) =>
  media.form === 'transport-stream' || (media.isLive && media.form === 'file');

/** Finds out what there is to convert. */
export async function lookAtItem(source: RelaySource, ffprobe: string): Promise<ConvertedItem> {
  if (isPiped(source)) return describeStream(await source.describe());
  const access = await source.letIn();
  const input = [...inputRules(access.address, source.media.isLive), access.address];
  try {
    const { stdout } = await run(ffprobe, ['-loglevel', 'quiet', ...QUESTIONS, ...input], {
      env: { ...process.env, ...access.environment },
      signal: source.ended,
      killSignal: 'SIGKILL',
      maxBuffer: MOST_BYTES,
    });
    const item = readDescription(JSON.parse(stdout), source.media.isLive);
    // The converter does not tell it of pieces.
    if (item?.picture) item.picture.isInterlaced ??= source.media.videoTracks[0]?.isInterlaced;
    const sideTexts = source.media.subtitleTracks.filter(({ codec }) => codec === 'webvtt');
    // They stand for whatever the pieces hold themselves.
    if (item && sideTexts.length > 0)
      item.subtitles = sideTexts.map((track) => ({ ...track, isPicture: false, isBeside: true }));
    if (item) return item;
  } catch {
    source.ended.throwIfAborted();
  } finally {
    access.end();
  }
  throw new MediaError('noMedia');
}
