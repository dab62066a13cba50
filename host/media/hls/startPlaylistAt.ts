/** What is said of one piece. Keys and headers hold for all that follow. */
const PIECE_TAG = /^#(EXTINF|EXT-X-(BYTERANGE|GAP|DISCONTINUITY|PROGRAM-DATE-TIME))\b/;

/** A film's playlist without the pieces before the one that plays at that second. */
export function startPlaylistAt(text: string, from: number): string {
  const ends: number[] = [];
  for (const [, seconds] of text.matchAll(/^#EXTINF:([\d.]+)/gm))
    ends.push((ends.at(-1) ?? 0) + Number(seconds));
  const later = ends.findIndex((end) => end > from);
  const skipped = later < 0 ? Math.max(0, ends.length - 1) : later;
  if (skipped === 0) return text;

  const [, first = 0] = /^#EXT-X-MEDIA-SEQUENCE:(\d+)/m.exec(text) ?? [];
  // Without a start of its own, a key begins with the number of the piece.
  const lines = ['#EXTM3U', `#EXT-X-MEDIA-SEQUENCE:${Number(first) + skipped}`];
  let left = skipped;
  let readTo = 0;
  for (const line of text.split(/\r?\n/)) {
    if (/^#(EXTM3U|EXT-X-MEDIA-SEQUENCE:)/.test(line)) continue;
    const [, length, start] = /^#EXT-X-BYTERANGE:(\d+)(?:@(\d+))?/.exec(line) ?? [];
    const isPiece = line.trim() !== '' && !line.startsWith('#');
    if (left === 0) {
      // It goes on where the last one ended, which is gone now.
      lines.push(length && !start && readTo > 0 ? `#EXT-X-BYTERANGE:${length}@${readTo}` : line);
      if (isPiece) readTo = 0;
      continue;
    }
    if (length) readTo = Number(start ?? readTo) + Number(length);
    if (isPiece) left--;
    else if (!PIECE_TAG.test(line)) lines.push(line);
  }
  return lines.join('\n');
}
