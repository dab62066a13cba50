/** Technical facts of the opened media. A field is there only when its value is known and valid. */
export interface VideoMetadata {
  width?: number;
  height?: number;
  fps?: number;
  /** Bits per second. */
  bitrate?: number;
  /** Such as "mpeg-ts", "matroska" or "hls". */
  container?: string;
  durationMs?: number;
  /** Of a recording that its server sends from one end to the other: two addresses with the same one bring the same. */
  beginning?: string;
  videoCodec?: string;
  audioCodecs?: string[];
  textCodecs?: string[];
  pixelFormat?: string;
  videoProfile?: string;
  videoLevel?: number;
  /** "sdr", "hdr10", "hdr10-plus", "hlg", "dolby-vision", or the player's own word. */
  hdrFormat?: string;
  colorTransfer?: string;
  colorPrimaries?: string;
  /** Of the track that is heard, as are the fields after it. */
  audioCodec?: string;
  audioProfile?: string;
  audioChannelCount?: number;
  /** Hertz. */
  audioSampleRate?: number;
  spatialAudioFormat?: string;
}
