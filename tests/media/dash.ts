import { open } from 'node:fs/promises';
import { sendText } from '../provider/reply';
import { type Encoding, encode } from './encode';
import { film } from './film';
import { mediaFile } from './mediaFile';
import type { StreamSource } from './StreamSource';

const SECONDS = 120;
const FRAGMENTS = ['-movflags', '+dash+global_sidx+frag_keyframe', '-frag_duration', '4000000'];

/** Where the header of a fragmented file ends and where its index lies. */
async function findIndex(path: string): Promise<{ header: string; index: string }> {
  const file = await open(path);
  try {
    const box = Buffer.alloc(8);
    for (let at = 0; ; at += box.readUInt32BE(0)) {
      await file.read(box, 0, box.length, at);
      if (box.toString('latin1', 4) === 'sidx')
        return { header: `0-${at - 1}`, index: `${at}-${at + box.readUInt32BE(0) - 1}` };
    }
  } finally {
    await file.close();
  }
}

/** A film whose sound lies in a file of its own, with a choice of pictures. */
export function dashFilm(title: string): StreamSource {
  const make = (encoding: Partial<Encoding>) =>
    mediaFile(() =>
      encode({ seconds: SECONDS, outputArguments: FRAGMENTS, output: 'film.mp4', ...encoding }),
    );
  const tracks = [
    ...([360, 540] as const).map((height) => ({
      name: `${height}p`,
      type: 'video/mp4',
      facts: `codecs="avc1.42c01f" width="${(height * 16) / 9}" height="${height}" bandwidth="${height * 2000}"`,
      file: make({ picture: { title, caption: `DASH, ${height}p`, height, codec: 'h264' } }),
    })),
    {
      name: 'sound',
      type: 'audio/mp4',
      facts: 'codecs="mp4a.40.2" audioSamplingRate="48000" bandwidth="64000"',
      file: make({ sounds: [{ codec: 'aac' }] }),
    },
  ];

  async function manifest(folder: string): Promise<string> {
    const sets = ['video/mp4', 'audio/mp4'].map(async (type) => {
      const representations = tracks
        .filter((track) => track.type === type)
        .map(async ({ name, facts, file }) => {
          const { header, index } = await findIndex(await file());
          return `<Representation id="${name}" ${facts}><BaseURL>${folder}${name}.mp4</BaseURL><SegmentBase indexRange="${index}"><Initialization range="${header}"/></SegmentBase></Representation>`;
        });
      return `<AdaptationSet mimeType="${type}" subsegmentAlignment="true" subsegmentStartsWithSAP="1">
${(await Promise.all(representations)).join('\n')}
</AdaptationSet>`;
    });
    return `<?xml version="1.0" encoding="utf-8"?>
<MPD xmlns="urn:mpeg:dash:schema:mpd:2011" type="static" profiles="urn:mpeg:dash:profile:isoff-on-demand:2011" mediaPresentationDuration="PT${SECONDS}S" minBufferTime="PT4S"><Period>
${(await Promise.all(sets)).join('\n')}
</Period></MPD>
`;
  }

  return {
    isInPieces: true,
    prepare: () => Promise.all(tracks.map(({ file }) => file())),
    async answer(exchange) {
      const track = tracks.find(({ name }) => exchange.part === `${name}.mp4`);
      if (track) return film(track.file).answer(exchange);
      sendText(exchange.response, await manifest(exchange.folder), 'application/dash+xml');
    },
  };
}
