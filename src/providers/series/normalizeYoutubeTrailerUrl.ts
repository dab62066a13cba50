const VIDEO_ID = /^[\w-]{11}$/;
const EMBED_PATH = /^\/(?:embed|shorts)\/([\w-]{11})$/;
const MAIN_HOST = 'youtube.com';

/** How each host names the video. */
const VIDEO_ID_BY_HOST = new Map<string, (url: URL) => string | null | undefined>([
  ['youtu.be', (url) => url.pathname.slice(1)],
  [
    MAIN_HOST,
    (url) => (url.pathname === '/watch' ? url.searchParams.get('v') : EMBED_PATH.exec(url.pathname)?.[1]),
  ],
  ['youtube-nocookie.com', (url) => EMBED_PATH.exec(url.pathname)?.[1]],
]);

function videoIdOf(text: string): string | null | undefined {
  if (VIDEO_ID.test(text)) return text;
  const url = URL.canParse(text) ? new URL(text) : null;
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password) return undefined;
  const host = url.hostname === `m.${MAIN_HOST}` ? MAIN_HOST : url.hostname.replace(/^www\./, '');
  return VIDEO_ID_BY_HOST.get(host)?.(url);
}

/** One address for the many ways in which providers name a trailer; nothing for any other site. */
export function normalizeYoutubeTrailerUrl(value: unknown): string | undefined {
  const id = typeof value === 'string' ? videoIdOf(value.trim()) : undefined;
  return id && VIDEO_ID.test(id) ? `https://www.${MAIN_HOST}/watch?v=${id}` : undefined;
}
