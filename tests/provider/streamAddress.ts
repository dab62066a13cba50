import type { ArchiveFaults, PastTime } from '../media/archive';

export interface StreamAddress {
  id: number;
  /** Without the dot; empty where there is none. */
  ending: string;
  /** What a playlist names below the stream's own address. */
  part: string;
  /** Where its parts lie, if not in the folder of its number. */
  folder?: string;
  /** Of what kind an account says that it is; none where it is a channel in short. */
  section?: 'live' | 'movie' | 'series' | 'timeshift';
  /** Who asks; playlists and portals give addresses that need no account. */
  login?: { username: string; password: string };
  /** Of a programme in the past. */
  archive?: PastTime;
  /** What the server of the archive does worse than others. */
  archiveFaults?: ArchiveFaults;
  /** Who watches a stream in pieces, where the server does not know it by the channel. */
  viewer?: string;
}

/** No computer that shows the streams is likely to be there. */
export const SERVER_TIME_ZONE = { name: 'America/Bogota', hours: -5 };

const FILE = String.raw`(?<id>\d+)(?:\.(?<ending>.*)|/(?<part>.+))?`;
const LOGIN = '(?<username>[^/]+)/(?<password>[^/]+)';
const FORMS = [
  `/(?<section>live|movie|series)/${LOGIN}/${FILE}`,
  `/(?<section>timeshift)/${LOGIN}/(?<minutes>\\d+)/(?<day>[\\d-]+):(?<hour>\\d+)-(?<minute>\\d+)/${FILE}`,
  `/media/(?:[a-z]+/)*${FILE}`,
  `/(?!media/)${LOGIN}/(?<id>\\d+)(?:\\.(?<ending>\\w+))?`,
].map((form) => new RegExp(`^${form}$`));

/** Null for an address of something else. */
export function parseStreamAddress({ pathname, searchParams }: URL): StreamAddress | null {
  const parts = FORMS.map((form) => form.exec(pathname)?.groups).find(Boolean);
  if (!parts) return null;
  const { id, ending = '', part = '', section, username, password, minutes } = parts;
  const utc = Number(searchParams.get('utc'));
  const shift = Number(searchParams.get('lutc')) - utc;
  const serverTime = Date.parse(`${parts.day}T${parts.hour}:${parts.minute}Z`);
  return {
    id: Number(id),
    ending,
    part,
    section: section as StreamAddress['section'],
    login:
      username && password
        ? { username: decodeURIComponent(username), password: decodeURIComponent(password) }
        : undefined,
    archive: minutes
      ? { startMs: serverTime - SERVER_TIME_ZONE.hours * 3_600_000, seconds: Number(minutes) * 60 }
      : shift > 0
        ? { startMs: utc * 1000, seconds: shift }
        : undefined,
  };
}
