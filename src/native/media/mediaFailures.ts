interface Reason {
  /** What players say of it. Logs and reports repeat this: it names no address, and no number but the provider's answer. */
  words: string;
  /** How the players of other devices put it. */
  heard?: RegExp;
  /** The key of the sentence that people read. */
  text: string;
  /** To ask once more is of no use, and some providers lock out who asks too often. */
  isFinal?: true;
  /** Nobody has answered: the provider may be elsewhere by now. */
  isSilence?: true;
  /** The channel is gone, or the account does not have it: another player would only ask once more. */
  isAbsence?: true;
  /** The stream is there, and another player may show it. */
  needsOtherPlayer?: true;
}

/**
 * Why something does not play. The relay, the players and the portals name a reason by its code, and everybody up to the
 * screen goes by what stands here. A new one takes a row, and its text in each language.
 */
export const REASONS = {
  /** The provider has answered with `status`. */
  refused: { words: 'HTTP', heard: /^HTTP \d{3}$/, text: 'player.failure.refused' },
  /** No answer, or a broken connection. */
  unreachable: { words: 'The server does not answer', text: 'player.failure.noAnswer', isSilence: true },
  /** Of a film that plays: no answer for some time. */
  away: { words: 'The server does not answer', text: 'player.failure.noAnswer', isSilence: true },
  /** It has kept silent for as long as a channel needs that starts on demand, and then had nothing. */
  late: {
    words: 'The server does not answer in time',
    text: 'player.failure.noAnswer',
    isSilence: true,
    isFinal: true,
  },
  /** The provider has answered, but with nothing that plays. */
  noMedia: {
    words: 'no audio or video',
    heard: /no audio or video/i,
    text: 'player.failure.nothingToPlay',
  },
  /** It plays only with a key that the provider keeps to himself. */
  encrypted: { words: 'The stream is encrypted', text: 'player.failure.encrypted', isFinal: true },
  /** In place of a channel comes the same short film once more, with what the provider has to say. */
  notice: {
    words: 'The provider sends a notice in place of the stream',
    text: 'player.failure.notice',
    isFinal: true,
    isAbsence: true,
  },
  /** The account is for fewer than want to watch, and another device has cut this one off again and again. */
  taken: { words: 'Another device watches with this account', text: 'player.failure.taken', isFinal: true },
  /** It has played, and no longer does. */
  brokenOff: { words: 'The stream has broken off', text: 'player.failure.brokenOff' },
  cannotDecodeSound: {
    words: 'MediaCodecAudioRenderer error, format_supported=NO_UNSUPPORTED_TYPE',
    heard: /mediacodecaudiorenderer/i,
    text: 'player.failure.cannotDecode',
    needsOtherPlayer: true,
  },
  cannotDecodePicture: {
    words: 'MediaCodecVideoRenderer error, format_supported=NO_UNSUPPORTED_TYPE',
    heard: /mediacodecvideorenderer|^nativeunsupportedvideo:/i,
    text: 'player.failure.cannotDecode',
    needsOtherPlayer: true,
  },
  cannotDecode: {
    words: 'Decoder init failed',
    heard: /decoder init failed|format_supported=no_unsupported_type|nativeunsupportedvideo:/i,
    text: 'player.failure.cannotDecode',
    needsOtherPlayer: true,
  },
  /** A portal gives no address to play: it refuses the device. */
  accountRefused: { words: 'The provider refuses the account', text: 'player.failure.accountRefused' },
  /** Nobody has told this device what the provider knows it by. */
  noCredentials: { words: 'The credentials are missing', text: 'providerCredentialsRequired' },
  /** There is no address to play, for whatever reason. */
  noAddress: { words: 'provider-playback-resolution-failed', text: 'player.playbackUnavailable' },
  /** `detail` is all that anybody knows. */
  unknown: { words: 'Playback error', text: 'player.playbackUnavailable' },
} as const satisfies Record<string, Reason>;

export type MediaFailureCode = keyof typeof REASONS;

/** Plain data, which goes from whoever finds it out to the screen. */
export interface MediaFailure {
  code: MediaFailureCode;
  /** The provider's answer. */
  status?: number;
  /** The words of a player that has more to say than the code. */
  detail?: string;
}

const CODES = Object.keys(REASONS) as MediaFailureCode[];
/** These are meant: who asks again may be locked out. */
const DENIALS = [401, 403];
/** So servers speak of channels that are gone, or that the account does not have. */
const ABSENCES = [404, 405, 406, 410];
const DENIAL = /unauthorized|forbidden|nicht berechtigt|not authorized|401|403/i;

export const reasonOf = ({ code }: MediaFailure): Reason => REASONS[code];

export const isDenial = ({ status = 0 }: MediaFailure): boolean => DENIALS.includes(status);

export const isFinalFailure = (failure: MediaFailure): boolean =>
  isDenial(failure) || reasonOf(failure).isFinal === true;

export const isAbsence = (failure: MediaFailure): boolean =>
  ABSENCES.includes(failure.status ?? 0) || reasonOf(failure).isAbsence === true;

/** For players, logs and reports. */
export function describeFailure({ code, status, detail }: MediaFailure): string {
  const { words } = REASONS[code];
  return detail ?? (status === undefined ? words : `${words} ${status}`);
}

/** What the words of a player mean that says no more. */
export function readFailure(detail: string): MediaFailure {
  const isMeant = (code: MediaFailureCode) => {
    const { words, heard }: Reason = REASONS[code];
    return words === detail || heard?.test(detail);
  };
  const code = CODES.find(isMeant) ?? 'unknown';
  if (code === 'refused') return { code, status: Number(detail.slice(-3)) };
  return { code, detail, ...(DENIAL.test(detail) && { status: DENIALS[0] }) };
}

/** What of an error is data. Most say nothing of a provider. */
export function failureIn(error: unknown, otherwise: MediaFailureCode): MediaFailure {
  const { code, status } = Object(error) as Partial<MediaFailure>;
  if (!code || !Object.hasOwn(REASONS, code)) return { code: otherwise };
  return { code, ...(status !== undefined && { status }) };
}
