import type { Off } from '../off';

/** Tells the texts that the hidden text tracks of an element have for the moment. */
export function showActiveCues(element: HTMLVideoElement, tell: (texts: string[]) => void): Off {
  const end = new AbortController();
  const { signal } = end;
  const read = () => {
    const active = [...element.textTracks].filter(({ mode }) => mode !== 'disabled');
    tell(active.flatMap(({ activeCues }) => [...(activeCues ?? [])].map((cue) => (cue as VTTCue).text)));
  };
  const follow = (track: TextTrack) => track.addEventListener('cuechange', read, { signal });
  for (const track of element.textTracks) follow(track);
  element.textTracks.addEventListener('addtrack', ({ track }) => track && follow(track), { signal });
  return () => end.abort();
}
