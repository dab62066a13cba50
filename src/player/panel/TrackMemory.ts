import { nameTracks } from '../tracks/nameTracks';
import type { PlaybackTrack, PlaybackTrackGroups } from '../tracks/PlaybackTrackGroups';

export interface TrackKeys {
  /** Null: the player's own choice. */
  selectedAudioStableKey: string | null;
  /** Null: no subtitles. */
  selectedTextStableKey: string | null;
}

interface ChosenTrack {
  key: string;
  /** By which the other player's tracks are known, too. */
  name: string;
}

type Tracks = readonly PlaybackTrack[];

const selectedKey = (tracks: Tracks) => tracks.find(({ selected }) => selected)?.stableKey ?? null;

/** What people chose for each stream, for as long as the app runs: zapping back finds it again. */
export class TrackMemory {
  readonly #audio = new Map<string, ChosenTrack>();
  readonly #text = new Map<string, ChosenTrack>();

  /** As the player calls them that reports these tracks. */
  keysOf(streamId: string | undefined, groups?: PlaybackTrackGroups): TrackKeys {
    const chosenIn = (memory: Map<string, ChosenTrack>, tracks?: Tracks) =>
      findKey((streamId !== undefined && memory.get(streamId)) || null, tracks);
    return {
      selectedAudioStableKey: chosenIn(this.#audio, groups?.audioTracks),
      selectedTextStableKey: chosenIn(this.#text, groups?.textTracks),
    };
  }

  /** @param tracks those among which it was chosen */
  rememberAudio(streamId: string, key: string | null, tracks: Tracks): void {
    remember(this.#audio, streamId, key, tracks);
  }

  rememberText(streamId: string, key: string | null, tracks: Tracks): void {
    remember(this.#text, streamId, key, tracks);
  }

  /** The first sound that a stream plays is kept. Its subtitles stay off until people choose some. */
  adoptReport(streamId: string, groups: PlaybackTrackGroups): TrackKeys {
    const { audioTracks, textTracks } = groups;
    const isChosenByPeople = groups.selectionSource === 'native-fullscreen';
    if (isChosenByPeople) this.rememberText(streamId, selectedKey(textTracks), textTracks);
    if (isChosenByPeople || !this.#audio.has(streamId)) {
      this.rememberAudio(streamId, selectedKey(audioTracks), audioTracks);
    }
    return this.keysOf(streamId, groups);
  }
}

function remember(memory: Map<string, ChosenTrack>, streamId: string, key: string | null, tracks: Tracks) {
  const name = nameTracks(tracks)[tracks.findIndex(({ stableKey }) => stableKey === key)];
  if (key === null) memory.delete(streamId);
  else memory.set(streamId, { key, name: name ?? key });
}

function findKey(chosen: ChosenTrack | null, tracks: Tracks = []): string | null {
  if (!chosen) return null;
  const isKnown = tracks.some(({ stableKey }) => stableKey === chosen.key);
  const track = isKnown ? undefined : tracks[nameTracks(tracks).indexOf(chosen.name)];
  return track?.stableKey ?? chosen.key;
}
