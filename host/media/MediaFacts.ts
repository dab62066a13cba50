import type { RelayedMedia } from '../../src/native/mediaRelay';
import type { ProviderAnswer } from './ProviderAnswer';
import type { RecordingScale } from './transport/RecordingScale';

/** What the relay finds out about a source before anybody plays it. */
export interface MediaFacts extends Omit<RelayedMedia, 'id' | 'address'> {
  /** What its address ends in, whatever the provider calls it: the converter goes by that. */
  ending: string;
  /** The playlists of the subtitles that lie beside the pieces, by the numbers of their tracks. */
  sideTexts?: (URL | null)[];
  /** Of a recorded transport stream that can be sought in. */
  scale?: RecordingScale;
}

/** The way to the provider for whoever looks at a source. */
export interface MediaAccess {
  ask(url: URL, range?: string): Promise<ProviderAnswer>;
  /** Keeps an answer for the player, who is going to ask the same. */
  hold(url: URL, answer: ProviderAnswer): void;
}
