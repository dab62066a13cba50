interface UnplayableFormat {
  /** How the error text of a player begins that cannot play the stream at all. */
  prefix: string;
  /** People read the prefix too. */
  isShown: boolean;
  log: string;
}

const APPLE = {
  isShown: false,
  log: '[PlayerScreen] Apple Native playback is not compatible with this stream:',
};

/** Starting these again would not help. */
const UNPLAYABLE_FORMATS: readonly UnplayableFormat[] = [
  {
    prefix: 'NativeUnsupportedVideo:',
    isShown: true,
    log: '[PlayerScreen] ExoPlayer video decoder unsupported and no VLPlayerKit fallback is available:',
  },
  { prefix: 'NativeMetalUnsupported:', ...APPLE },
  { prefix: 'AppleNativeUnsupported:', ...APPLE },
  {
    prefix: 'HLSUnsupported:',
    isShown: true,
    log: '[PlayerScreen] HLS playback is not compatible with this stream:',
  },
];

export function describeUnplayableFormat(error: string) {
  const format = UNPLAYABLE_FORMATS.find(({ prefix }) => error.startsWith(prefix));
  if (!format) return null;
  const detail = error.slice(format.prefix.length).trim();
  return { log: format.log, detail, message: format.isShown ? error : detail };
}
