export interface StreamKind {
  kind: 'video' | 'audio' | 'subtitle';
  codec: string;
}

const video = (codec: string): StreamKind => ({ kind: 'video', codec });
const audio = (codec: string): StreamKind => ({ kind: 'audio', codec });
const subtitle = (codec: string): StreamKind => ({ kind: 'subtitle', codec });

/** What nearly all senders use; stands until the stream itself says more. */
export const USUAL_H264 = 'avc1.640028';
export const USUAL_HEVC = 'hvc1.1.6.L120.90';

/** By the type that the programme table gives. */
export const STREAM_TYPES: Record<number, StreamKind> = {
  1: video('mpeg1video'),
  2: video('mpeg2video'),
  3: audio('mp3'),
  4: audio('mp3'),
  15: audio('mp4a.40.2'),
  16: video('mpeg4'),
  17: audio('mp4a.40.2'),
  27: video(USUAL_H264),
  36: video(USUAL_HEVC),
  51: video('vvc'),
  129: audio('ac-3'),
  130: audio('dts'),
  135: audio('ec-3'),
  138: audio('dts'),
  234: video('vc1'),
};

/** Those of them whose pictures describe themselves. */
export const PICTURE_FORMS: Partial<Record<number, 'h264' | 'hevc'>> = { 27: 'h264', 36: 'hevc' };

/** Streams of private data say by a descriptor what they are. */
export const DESCRIPTORS: Record<number, StreamKind> = {
  86: subtitle('dvb_teletext'),
  89: subtitle('dvb_subtitle'),
  106: audio('ac-3'),
  122: audio('ec-3'),
  123: audio('dts'),
  124: audio('mp4a.40.2'),
};

/** Or by four letters in the descriptor for those. */
export const REGISTRATIONS: Record<string, StreamKind> = {
  'AC-3': audio('ac-3'),
  EAC3: audio('ec-3'),
  DTS1: audio('dts'),
  DTS2: audio('dts'),
  DTS3: audio('dts'),
  HEVC: video(USUAL_HEVC),
  Opus: audio('opus'),
  'VC-1': video('vc1'),
};

/** Types of Blu-ray discs, which mean other things elsewhere; the programme says which. */
export const DISC_STREAM_TYPES: Record<number, StreamKind> = {
  128: audio('pcm_bluray'),
  130: audio('dts'),
  131: audio('truehd'),
  132: audio('ec-3'),
  133: audio('dts'),
  134: audio('dts'),
  144: subtitle('hdmv_pgs_subtitle'),
};
