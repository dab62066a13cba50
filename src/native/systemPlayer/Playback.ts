import type { Computer } from '../media/Computer';
import type { MissingPlace } from '../media/MediaFeed';
import type { RelayedMedia, RelayedTrack } from '../mediaRelay';
import type { MediaTrack } from '../systemPlayer';

export interface PlaybackTracks {
  audio: MediaTrack[];
  subtitles: MediaTrack[];
}

/** What one way of playing tells. Nothing is listened to any more once it has ended. */
export interface PlaybackEvents {
  tracksChange(tracks: PlaybackTracks): void;
  /** Texts that belong on the picture now. */
  subtitles(texts: readonly string[]): void;
  /** The element was given something else to play, and does not play it by itself. */
  renewal(): void;
  /** Only the nearest place can be had. */
  missing?(places: MissingPlace): void;
  failure(): void;
}

/** One way of playing what the relay has opened in a media element. */
export interface Playback {
  /** Ends when the tracks are known. */
  start(from: number): Promise<PlaybackTracks>;
  /** By their places in the lists; null is none. */
  chooseAudio(place: number): void;
  chooseSubtitles(place: number | null): void;
  end(): void | Promise<void>;
}

export type StartPlayback = new (
  element: HTMLVideoElement,
  media: RelayedMedia,
  events: PlaybackEvents,
  /** How much is fetched ahead of the position. */
  secondsAhead: number,
  computer: Computer,
) => Playback;

export const describeTracks = (tracks: readonly RelayedTrack[]): MediaTrack[] =>
  tracks.map(({ number, language, title }) => ({
    id: String(number),
    language: language ?? null,
    label: title ?? null,
  }));
