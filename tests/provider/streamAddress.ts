export interface StreamAddress {
  id: number;
  /** Without the dot; empty where there is none. */
  ending: string;
  /** What a playlist names below the stream's own address. */
  part: string;
  /** Who asks; playlists and portals give addresses that need no account. */
  login?: { username: string; password: string };
  /** Of a programme in the past. */
  archiveSeconds?: number;
}

const FILE = String.raw`(?<id>\d+)(?:\.(?<ending>.*)|/(?<part>.+))?`;
const LOGIN = '(?<username>[^/]+)/(?<password>[^/]+)';
const FORMS = [
  `/(?:live|movie|series)/${LOGIN}/${FILE}`,
  `/timeshift/${LOGIN}/(?<minutes>\\d+)/[^/]+/${FILE}`,
  `/media/(?:live/|movie/|series/)?${FILE}`,
].map((form) => new RegExp(`^${form}$`));

/** Null for an address of something else. */
export function parseStreamAddress({ pathname, searchParams }: URL): StreamAddress | null {
  const parts = FORMS.map((form) => form.exec(pathname)?.groups).find(Boolean);
  if (!parts) return null;
  const { id, ending = '', part = '', username, password, minutes } = parts;
  const shift = Number(searchParams.get('lutc')) - Number(searchParams.get('utc'));
  return {
    id: Number(id),
    ending,
    part,
    login:
      username && password
        ? { username: decodeURIComponent(username), password: decodeURIComponent(password) }
        : undefined,
    archiveSeconds: minutes ? Number(minutes) * 60 : shift || undefined,
  };
}
