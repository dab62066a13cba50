/**
 * Reads a launcher link into a kind and an item id, or null when the prefix, the query, a known
 * kind or a non-empty id is missing. The query is split by hand, and a repeated name keeps its
 * last value.
 */
export interface TvTopShelfLink {
  kind: 'recent' | 'favorite' | 'live';
  id: string;
}

/** Launchers build links of this form; it stays. */
const TOP_SHELF_LINK = 'de.orvani.redizevodeziz://top-shelf';

function decode(text: string): string {
  try {
    return decodeURIComponent(text.replaceAll('+', ' '));
  } catch {
    // Malformed escapes make decodeURIComponent throw. The raw text is kept, so an id like "50%"
    // survives.
    return text;
  }
}

export function parseTvTopShelfUrl(text: string): TvTopShelfLink | null {
  const queryStart = text.indexOf('?');
  if (!text.startsWith(TOP_SHELF_LINK) || queryStart < 0) return null;
  const values = new Map<string, string>();
  for (const part of text.slice(queryStart + 1).split('&')) {
    const [name = '', ...value] = part.split('=');
    values.set(decode(name), decode(value.join('=')));
  }
  const kind = values.get('kind');
  const id = values.get('id');
  return id && (kind === 'recent' || kind === 'favorite' || kind === 'live') ? { kind, id } : null;
}
