import type { PlaybackTrack, PlaybackTrackGroups } from '../tracks/PlaybackTrackGroups';

export interface TrackKeys {
  /** Null: the player's own choice. */
  selectedAudioStableKey: string | null;
  /** Null: no subtitles. */
  selectedTextStableKey: string | null;
}

const selectedKey = (tracks: readonly PlaybackTrack[]) =>
  tracks.find(({ selected }) => selected)?.stableKey ?? null;

/** What people chose for each stream, for as long as the app runs: zapping back finds it again. */
export class TrackMemory {
  readonly #audio = new Map<string, string>();
  readonly #text = new Map<string, string>();

  keysOf(streamId: string | undefined): TrackKeys {
    const keyOf = (chosen: Map<string, string>) =>
      (streamId === undefined ? undefined : chosen.get(streamId)) ?? null;
    return { selectedAudioStableKey: keyOf(this.#audio), selectedTextStableKey: keyOf(this.#text) };
  }

  rememberAudio(streamId: string, key: string | null): void {
    remember(this.#audio, streamId, key);
  }

  rememberText(streamId: string, key: string | null): void {
    remember(this.#text, streamId, key);
  }

  /** The first sound that a stream plays is kept. Its subtitles stay off until people choose some. */
  adoptReport(streamId: string, groups: PlaybackTrackGroups): TrackKeys {
    const isChosenByPeople = groups.selectionSource === 'native-fullscreen';
    if (isChosenByPeople) this.rememberText(streamId, selectedKey(groups.textTracks));
    if (isChosenByPeople || !this.#audio.has(streamId)) {
      this.rememberAudio(streamId, selectedKey(groups.audioTracks));
    }
    return this.keysOf(streamId);
  }
}

function remember(chosen: Map<string, string>, streamId: string, key: string | null): void {
  if (key === null) chosen.delete(streamId);
  else chosen.set(streamId, key);
}
