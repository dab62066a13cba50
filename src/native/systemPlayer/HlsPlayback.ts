import type Hls from 'hls.js';
import workerAddress from 'hls.js/dist/hls.worker.js?url';
import type { RelayedMedia } from '../mediaRelay';
import type { MediaTrack } from '../systemPlayer';
import { LostPieces } from './LostPieces';
import { describeTracks, type Playback, type PlaybackEvents, type PlaybackTracks } from './Playback';
import { showActiveCues } from './showActiveCues';

/** Plays playlists with their qualities, sound tracks and subtitles. */
export class HlsPlayback implements Playback {
  readonly #element: HTMLVideoElement;
  readonly #media: RelayedMedia;
  readonly #events: PlaybackEvents;
  readonly #secondsAhead: number;
  #player: Hls | null = null;
  readonly #end = new AbortController();
  #stopCues = () => {};

  constructor(element: HTMLVideoElement, media: RelayedMedia, events: PlaybackEvents, secondsAhead: number) {
    this.#element = element;
    this.#media = media;
    this.#events = events;
    this.#secondsAhead = secondsAhead;
  }

  async start(from: number): Promise<PlaybackTracks> {
    const { default: Player } = await import('hls.js');
    if (this.#end.signal.aborted) return { audio: [], subtitles: [] };
    const player = new Player({
      workerPath: workerAddress,
      maxBufferLength: this.#secondsAhead,
      backBufferLength: 30,
      startPosition: from > 0 ? from : -1,
      subtitlePreference: undefined,
    });
    this.#player = player;
    // Their texts are drawn by the app.
    player.subtitleDisplay = false;
    const tracks = (): PlaybackTracks => {
      const audio = player.audioTracks.map(toMediaTrack);
      return {
        audio: audio.length > 0 ? audio : describeTracks(this.#media.audioTracks).slice(0, 1),
        subtitles: player.subtitleTracks.map(toMediaTrack),
      };
    };
    const known = new Promise<PlaybackTracks>((resolve) => {
      player.once(Player.Events.MANIFEST_PARSED, () => {
        player.subtitleTrack = -1;
        resolve(tracks());
      });
    });
    const tell = () => this.#events.tracksChange(tracks());
    player.on(Player.Events.AUDIO_TRACKS_UPDATED, tell);
    player.on(Player.Events.SUBTITLE_TRACKS_UPDATED, tell);
    let mayRecover = true;
    const lostPieces = this.#media.isLive ? null : new LostPieces(this.#element, this.#end.signal);
    player.on(Player.Events.ERROR, (_event, error) => {
      const { fatal, type } = error;
      const canGoOn = lostPieces?.note(error);
      if (!fatal) return;
      // It would end the film, though there may be more of it in hand.
      if (canGoOn) player.startLoad();
      else if (type === Player.ErrorTypes.MEDIA_ERROR && mayRecover) {
        mayRecover = false;
        player.recoverMediaError();
      } else this.#events.failure();
    });
    this.#stopCues = showActiveCues(this.#element, this.#events.subtitles);
    player.attachMedia(this.#element);
    player.loadSource(this.#media.address);
    return known;
  }

  chooseAudio(place: number): void {
    if (this.#player?.audioTracks[place]) this.#player.audioTrack = place;
  }

  chooseSubtitles(place: number | null): void {
    if (!this.#player) return;
    this.#player.subtitleTrack = place ?? -1;
    this.#player.subtitleDisplay = false;
    if (place === null) this.#events.subtitles([]);
  }

  end(): void {
    this.#end.abort();
    this.#stopCues();
    this.#player?.destroy();
    this.#player = null;
  }
}

const toMediaTrack = ({ id, lang, name }: { id: number; lang?: string; name: string }): MediaTrack => ({
  id: String(id),
  language: lang ?? null,
  label: name,
});
