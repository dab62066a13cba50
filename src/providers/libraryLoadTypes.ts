/** How many items a catalogue load gave. */
export interface LibraryLoadCounts {
  channels: number;
  movies: number;
  series: number;
}
