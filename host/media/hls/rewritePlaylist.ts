import { readWebAddress } from '../readWebAddress';

/** Gives the relay's own address for one of the provider's; the ending says what it is. */
export type Rename = (url: Pick<URL, 'href'>, ending: string) => string;

// The converter reads no piece whose address has none of these.
const PIECE_ENDING = /\.(ts|mp4|m4s|m4a|m4v|aac|ac3|eac3|mp3|vtt)$/i;
/** Most pieces lie beside their playlist. To read each of their addresses would take a long one seconds. */
const PLAIN_NAME = /^[\w-]+\.\w+$/;
const ENTRY_TAG = /^#(EXTINF|EXT-X-(BYTERANGE|GAP|STREAM-INF))\b/;
const TAG_ENDINGS: Record<string, string> = {
  'EXT-X-KEY': 'key',
  'EXT-X-SESSION-KEY': 'key',
  'EXT-X-MAP': 'mp4',
  'EXT-X-MEDIA': 'm3u8',
  'EXT-X-I-FRAME-STREAM-INF': 'm3u8',
  'EXT-X-RENDITION-REPORT': 'm3u8',
};

/** The playlist with all addresses led through the relay. Entries that no web address leads to are left out. */
export function rewritePlaylist(text: string, base: URL, rename: Rename): string {
  const usualEnding = text.includes('#EXT-X-MAP') ? 'm4s' : 'ts';
  const folder = new URL('.', base).href;
  const endingOf = (url: Pick<URL, 'pathname'>) =>
    PIECE_ENDING.exec(url.pathname)?.[1]?.toLowerCase() ?? usualEnding;
  const lines: string[] = [];
  let leadsToPlaylist = false;

  for (const line of text.split(/\r?\n/)) {
    const tag = /^#(EXT[A-Z0-9-]*)/.exec(line)?.[1];
    if (tag === 'EXT-X-STREAM-INF') leadsToPlaylist = true;
    if (tag) {
      let isKept = true;
      const rewritten = line.replace(/URI="([^"]*)"/g, (_, address: string) => {
        const url = readWebAddress(address, base);
        isKept &&= url !== null;
        return url ? `URI="${rename(url, TAG_ENDINGS[tag] ?? endingOf(url))}"` : '';
      });
      if (isKept) lines.push(rewritten);
    } else if (line.trim() === '' || line.startsWith('#')) {
      lines.push(line);
    } else {
      const url = PLAIN_NAME.test(line)
        ? { href: folder + line, pathname: line }
        : readWebAddress(line, base);
      if (url) lines.push(rename(url, leadsToPlaylist ? 'm3u8' : endingOf(url)));
      else while (ENTRY_TAG.test(lines.at(-1) ?? '')) lines.pop();
      leadsToPlaylist = false;
    }
  }
  return lines.join('\n');
}
