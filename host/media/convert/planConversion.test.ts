import { expect, test } from 'vitest';
import type {
  ConversionWish,
  ConvertedItem,
  PictureTrack,
} from '../../../src/native/playerKit/ConvertedItem';
import { GRAPHICS_ENCODERS } from './graphicsEncoders';
import { isForHardware, PIPED, planConversion } from './planConversion';

const FILM = 'http://relay/1.mkv';
const WISH: ConversionWish = { from: 0, soundDelay: 0, usesGraphicsHardware: false, enlarges: false };
const h264: PictureTrack = { number: 0, codec: 'h264', width: 1920, height: 1080, pixelFormat: 'yuv420p' };
const hevc: PictureTrack = { ...h264, codec: 'hevc' };
const item: ConvertedItem = {
  isLive: false,
  duration: 60,
  picture: h264,
  sounds: [
    { number: 0, codec: 'ac3' },
    { number: 1, codec: 'dts', isDefault: true },
  ],
  subtitles: [
    { number: 0, codec: 'subrip', isPicture: false },
    { number: 1, codec: 'hdmv_pgs_subtitle', isPicture: true },
  ],
  chapters: [],
};
const live = { ...item, isLive: true, duration: 0, container: 'mpeg-ts' };
const smaller = "scale=w='2*trunc(min(1920,1080*iw/ih)/2)':h='2*trunc(min(1080,1920*ih/iw)/2)'";
const half =
  "scale=w='2*trunc(if(gte(iw,1280),min(960,540*iw/ih),iw)/2)':h='2*trunc(if(gte(iw,1280),min(540,960*ih/iw),ih)/2)'";
const vaapi = GRAPHICS_ENCODERS.linux!.find(({ name }) => name === 'vaapi')!;

/** What has to stand in the command, each in one piece, and what may not. */
test.each<[string, ConvertedItem, Partial<ConversionWish>, string[], string[]]>([
  [
    'a plain picture is copied, with the sound that the film marks',
    item,
    {},
    [`-copyts -start_at_zero -i ${FILM}`, '-map 0:v:0 -c:v copy', '-map 0:a:1', 'first_pts=0'],
    ['-ss', 'libx264', 'webvtt -flush'],
  ],
  [
    'a picture with 10 bits is none of those',
    { ...item, picture: { ...h264, pixelFormat: 'yuv420p10le' } },
    {},
    ['-vf format=yuv420p -c:v libx264'],
    ['copy -'],
  ],
  [
    'of an interlaced one each field becomes a picture',
    { ...item, picture: { ...h264, isInterlaced: true } },
    {},
    ['-vf bwdif=mode=send_field:deint=interlaced,format=yuv420p'],
    [],
  ],
  [
    'on a weak computer both fields become one, of half the size',
    { ...item, picture: { ...h264, isInterlaced: true } },
    { makesSmall: true },
    [`-vf bwdif=mode=send_frame:deint=interlaced,${half},format=yuv420p -c:v libx264`],
    [],
  ],
  [
    'a weaker one leaves them as they are',
    { ...item, picture: { ...h264, isInterlaced: true } },
    { makesSmall: true, leavesFields: true },
    ['-map 0:v:0 -c:v copy'],
    ['bwdif'],
  ],
  [
    'unless the browser does not take them',
    { ...item, picture: { ...h264, isInterlaced: true } },
    { makesSmall: true, leavesFields: true, encodes: true },
    [`-vf bwdif=mode=send_frame:deint=interlaced,${half},`],
    [],
  ],
  [
    'what has to be encoded anyhow has no combs there either',
    { ...item, picture: { ...h264, codec: 'mpeg2video', isInterlaced: true } },
    { leavesFields: true },
    ['-vf bwdif='],
    [],
  ],
  ['a weak computer copies whole pictures', item, { makesSmall: true }, ['-c:v copy'], []],
  [
    'whole pictures that the browser does not take are made anew',
    item,
    { encodes: true },
    ['-vf format=yuv420p -c:v libx264'],
    ['bwdif', 'scale'],
  ],
  [
    'MPEG-2 may be interlaced where nobody has looked',
    { ...item, picture: { number: 0, codec: 'mpeg2video' } },
    {},
    ['-vf bwdif='],
    ['scale'],
  ],
  ['VC-1 as well', { ...item, picture: { number: 0, codec: 'vc1' } }, {}, ['-vf bwdif='], ['scale']],
  [
    '4K is made smaller',
    { ...item, picture: { ...hevc, width: 3840, height: 2160 } },
    { enlarges: true },
    [`-vf ${smaller},format=yuv420p`],
    ['lanczos'],
  ],
  [
    'small pictures are enlarged when that is wanted',
    { ...item, picture: { ...hevc, width: 720, height: 576 } },
    { enlarges: true },
    [`${smaller}:flags=lanczos`],
    [],
  ],
  [
    'text is written beside the film',
    item,
    { subtitles: 0 },
    ['-c:v copy', '-map 0:s:0 -c:s webvtt -flush_packets 1 -f webvtt pipe:3'],
    [],
  ],
  [
    'picture subtitles are drawn into the picture',
    item,
    { subtitles: 1 },
    [
      '-filter_complex [0:s:1]scale=1920:-1[subtitles];[0:v:0][subtitles]overlay=0:H-h,format=yuv420p[picture]',
      '-map [picture] -c:v libx264',
    ],
    ['webvtt -flush'],
  ],
  [
    'late sound is read from before its place',
    item,
    { from: 20, soundDelay: 3000, sound: 0 },
    ['-ss 17.000 -copyts', '-map 0:a:0 -af asetpts=PTS+3/TB,aresample=async=1000 -c:a aac'],
    ['first_pts'],
  ],
  ['early sound is not', item, { from: 20, soundDelay: -3000 }, ['-ss 20.000', 'asetpts=PTS+-3/TB'], []],
  [
    'a live stream goes on where the page wants it, whatever its clock says',
    live,
    { from: 42 },
    [`-protocol_whitelist pipe`, `-f mpegts -i ${PIPED}`, '-output_ts_offset 52'],
    ['-copyts', '-ss', 'http'],
  ],
  ['radio has no picture', { ...item, picture: null }, {}, ['-map 0:a:1'], ['0:v', '-c:v']],
])('%s', (_, what, wish, expected, unexpected) => {
  const address = what.isLive ? PIPED : FILM;
  const command = planConversion(what, { ...WISH, ...wish }, address, null).join(' ');
  for (const part of expected) expect(command).toContain(part);
  for (const part of unexpected) expect(command).not.toContain(part);
});

test('the graphics hardware gets what is encoded, and only that', () => {
  const plan = (picture: PictureTrack) => planConversion({ ...item, picture }, WISH, FILM, vaapi).join(' ');
  expect(plan(hevc)).toMatch(
    /-hwaccel auto -init_hw_device vaapi.* -vf format=nv12,hwupload -c:v h264_vaapi/,
  );
  expect(plan(h264)).not.toMatch(/vaapi|hwaccel/);
  const wish = { ...WISH, usesGraphicsHardware: true };
  const small = { ...hevc, width: 720, height: 576 };
  const uses = [item, live].map((each) =>
    [hevc, small, h264].map((picture) => isForHardware({ ...each, picture }, wish)),
  );
  // A small live picture may take another shape, which only the processor tells.
  expect(uses).toEqual([
    [true, true, false],
    [true, false, false],
  ]);
});

test('a channel in pieces begins no later than one that is sent as it plays, whatever its tables name that never comes', () => {
  const lookInto = (channel: ConvertedItem, address: string) =>
    /-analyzeduration \d+/.exec(planConversion(channel, WISH, address, null).join(' '))?.[0];
  expect(lookInto({ ...live, container: 'hls' }, 'http://relay/1.m3u8')).toBe(lookInto(live, PIPED));
});
