import { withoutTrailing } from '../../core/providerAddresses/withoutTrailing';

/** What a share link leads to. The token opens the account: it is a secret like a password. */
export interface LinkvaneConfig {
  token: string;
  origin: string;
  playlistUrl: string;
  epgUrl: string;
  apiBase: string;
}

function parseUrl(text: string, base?: string): URL | null {
  return URL.canParse(text.trim(), base) ? new URL(text.trim(), base) : null;
}

const originOf = (url: URL) => `${url.protocol}//${url.host}`;
const tokenOf = (url: URL | null) => url?.searchParams.get('token')?.trim() || null;

export function buildLinkvaneConfig(serverOrigin: string, token: string): LinkvaneConfig {
  const origin = withoutTrailing(serverOrigin.trim(), '/');
  const encoded = encodeURIComponent(token);
  return {
    token,
    origin,
    playlistUrl: `${origin}/get.php?token=${encoded}&type=m3u_plus`,
    epgUrl: `${origin}/xmltv.php?token=${encoded}`,
    apiBase: `${origin}/player_api.php?token=${encoded}`,
  };
}

/** A direct link carries the token itself. */
export function getLinkvaneConfigFromUrl(link: string): LinkvaneConfig | null {
  const url = parseUrl(link);
  const token = tokenOf(url);
  return url && token ? buildLinkvaneConfig(originOf(url), token) : null;
}

/** A short link is "/share/" and an id; gives it without query and doubled slashes. */
export function getLinkvaneShortLinkUrl(link: string): string | null {
  const url = parseUrl(link);
  const [folder, id, ...rest] = url?.pathname.split('/').filter(Boolean) ?? [];
  return url && folder === 'share' && id && rest.length === 0 ? `${originOf(url)}/share/${id}` : null;
}

export function getLinkvaneRedirectTargetUrl(shortLink: string, location: string): string | null {
  const url = parseUrl(location, shortLink);
  return url && tokenOf(url) ? url.href : null;
}

/** The addresses stay with the server that gave out the short link, wherever it redirects to. */
export function getLinkvaneConfigFromRedirectTarget(
  shortLink: string,
  target: string,
): LinkvaneConfig | null {
  const server = parseUrl(shortLink);
  const token = server && tokenOf(parseUrl(target, shortLink));
  return server && token ? buildLinkvaneConfig(originOf(server), token) : null;
}
