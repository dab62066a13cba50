import type { MediaFailure } from './media/mediaFailures';
import { nativeModule } from './nativeModules';
import type { Off } from './off';
import type { VideoSource } from './systemPlayer';

/** One track of an opened source. `number` counts from 0 among the tracks of its kind, as the converter does. */
export interface RelayedTrack {
  number: number;
  /**
   * As in a MIME type ("avc1.64001f", "hvc1…", "ac-3", "ec-3", "mp4a.40.2", "mp3"), or the converter's name for what
   * has none there ("mpeg2video", "vc1", "mp2", "dts", "truehd", "dvb_subtitle"). Empty when nobody knows.
   */
  codec: string;
  language?: string;
  title?: string;
  isDefault?: boolean;
}

export interface RelayedVideoTrack extends RelayedTrack {
  width?: number;
  height?: number;
  frameRate?: number;
  bitrate?: number;
  /** It consists of two fields, which browsers show as one. Undefined while nobody has seen its description. */
  isInterlaced?: boolean;
}

/** "whole" where the server says how much it sends: when that has come, nothing is missing, however long the guide is. */
export type ComesOnce = boolean | 'whole';

/** A source that the relay has looked at and holds ready. The page plays it from `/media/ID/…` alone. */
export interface RelayedMedia {
  id: string;
  /** What the page has to play it with. A file without any track is one that only the converter can read. */
  form: 'hls' | 'dash' | 'transport-stream' | 'file';
  /**
   * Path on the host that serves the source or its playlist.
   *
   * What has an end (a file, or a transport stream that is not live) comes as fragmented MP4 when `?from=SECONDS`
   * or `&audio=N` is added: with that audio track, from the key frame at or before that second, nothing encoded
   * anew. Its positions count from the start of the item. The video element plays it as it is, and so does a
   * SourceBuffer. A transport stream cannot be sought in any other way.
   *
   * A live transport stream comes with audio track N alone when `?audio=N` is added, and with a clock that never
   * jumps. With `&from=SECONDS` the next player of the source goes on where the last one was, over the same
   * connection. The header `LIVE_FROM` of the answer says where it begins: at the key frame before. Those positions
   * count from the beginning of the first answer.
   */
  address: string;
  /** It has no end and cannot be sought. */
  isLive: boolean;
  /**
   * Of a recording that its server sends from one end to the other: no other place can be asked for. What is read from
   * `?from=SECONDS` begins at that place if it has arrived lately, and otherwise as near to it as possible.
   */
  comesOnce?: ComesOnce;
  /** Of what comes once: that of two addresses is the same where they bring the same. */
  beginning?: string;
  /** Seconds; 0 while unknown or live. */
  duration: number;
  videoTracks: RelayedVideoTrack[];
  audioTracks: RelayedTrack[];
  subtitleTracks: RelayedTrack[];
}

export type { MediaFailure };

/** Opens what a provider offers, and nothing but that and what it leads to. */
export interface MediaRelay {
  /**
   * Rejects with an error that is a `MediaFailure` too. No message holds an address. The page thinks of a new `id` for
   * each opening, and can `close` one by it that is still under way.
   */
  open(id: string, source: VideoSource): Promise<RelayedMedia>;
  /**
   * What `open` has told, once the picture is described as well. Of a live stream that may take seconds: players can
   * begin no earlier, but get ready meanwhile.
   */
  describe(id: string): Promise<RelayedMedia>;
  /** The source plays. From now on a film waits for a provider that goes away for a moment. */
  noteFirstFrame(id: string): Promise<void>;
  /** Whether somebody waits for what the provider has yet to send. */
  isWaiting(id: string): Promise<boolean>;
  /** What went wrong last: the video element calls every refusal a format error. */
  lastFailure(id: string): Promise<MediaFailure | null>;
  /** Ends all requests and converters of the source. */
  close(id: string): Promise<void>;
  /**
   * Calls whenever a provider lets somebody in whom it had refused, since it still counted a stream that was closed, and
   * again and again while one keeps silent that has been asked for a stream: no player has anything to show yet.
   */
  subscribe(run: () => void): Off;
}

/** A page without a host reaches no provider. */
const noRelay: MediaRelay = {
  open: () => Promise.reject(Object.assign(new Error('Nobody relays'), { code: 'unreachable' })),
  describe: () => Promise.reject(new Error('Nobody relays')),
  noteFirstFrame: async () => {},
  isWaiting: async () => true,
  lastFailure: async () => null,
  close: async () => {},
  subscribe: () => () => {},
};

export const mediaRelay = nativeModule('mediaRelay', () => noRelay);
