import { withoutTrailing } from '../../core/providerAddresses/withoutTrailing';
import { clock } from '../../native/clock';
import { type CatchupChannel, hasCatchupSupport } from './catchupSupport';

export interface CatchupOptions {
  /** The playlist's catch-up type; Xtream channels have none. */
  type?: string;
  /** The playlist's template: what "append" adds to the channel's address, or with "default" the whole address. */
  source?: string;
}

/** Whole seconds since the epoch; the duration is in minutes. */
interface ArchiveTimes {
  start: number;
  end: number;
  now: number;
  duration: number;
}

const shifted = ({ start, now }: ArchiveTimes) => `?utc=${start}&lutc=${now}`;

const QUERY_BY_TYPE = new Map<string, (times: ArchiveTimes) => string>([
  ['flussonic', shifted],
  ['flussonic-hls', shifted],
  ['flussonic-ts', shifted],
  ['shift', shifted],
  ['archive', ({ start, end }) => `?archive=${start}&archive_end=${end}`],
  ['timeshift', ({ start, now }) => `?timeshift=${start}&timenow=${now}`],
]);

/** Xtream servers read the start in their own time: 2025-03-03:20-15. Those that do not name it get the device's. */
function xtreamStart(start: Date | number, timeZone: string | number | undefined): string {
  const isAhead = typeof timeZone === 'number';
  const time = new Date(Number(start) + (isAhead ? timeZone * 60_000 : 0));
  // The Swedish form is 2025-03-03 20:15:00.
  const [day, clock = ''] = time.toLocaleString('sv', { timeZone: isAhead ? 'UTC' : timeZone }).split(' ');
  return `${day}:${clock.slice(0, 5).replace(':', '-')}`;
}

/** `null` when a placeholder of another kind is left: no server knows what to play then. */
function fillTemplate(source: string, { start, end, duration, now }: ArchiveTimes): string | null {
  const values = { start, end, duration, timestamp: now, offset: now - start };
  const filled = source.replace(
    /\$\{(start|end|duration|timestamp|offset)\}/g,
    (_, name: keyof typeof values) => String(values[name]),
  );
  return /\{[^{}]+\}/.test(filled) ? null : filled;
}

/** A second "?" would become part of the last parameter, which is often a token. */
const withQuery = (url: string, query: string) => url + (url.includes('?') ? query.replace('?', '&') : query);

/** The address of a past programme, or `null` where the channel's archive offers none. */
export function generateCatchupUrl(
  channel: CatchupChannel,
  start: Date | number,
  end: Date | number,
  serverUrl: string,
  username: string,
  password: string,
  options: CatchupOptions = {},
): string | null {
  if (!hasCatchupSupport(channel)) return null;
  const { url = '', streamId } = channel;
  const type = options.type || 'xc';
  const seconds = { start: toSeconds(start), end: toSeconds(end), now: toSeconds(clock.now()) };
  const times = { ...seconds, duration: Math.ceil((seconds.end - seconds.start) / 60) };

  if (type === 'xc' || type === 'default') {
    if (streamId === undefined || streamId === '') {
      const { source } = options;
      return type === 'default' && source?.startsWith('http') ? fillTemplate(source, times) : null;
    }
    const base = withoutTrailing(serverUrl.trim(), '/');
    const login = `${encodeURIComponent(username)}/${encodeURIComponent(password)}`;
    const file = `${encodeURIComponent(streamId)}.ts`;
    return `${base}/timeshift/${login}/${times.duration}/${xtreamStart(start, channel.catchupTimeZone)}/${file}`;
  }
  const query =
    type === 'append' ? fillTemplate(options.source ?? '', times) : QUERY_BY_TYPE.get(type)?.(times);
  return query ? withQuery(url, query) : null;
}

function toSeconds(time: Date | number): number {
  return Math.floor(Number(time) / 1000);
}

export function formatCatchupTime(date: Date, format: 'unix' | 'iso' = 'unix'): string {
  return format === 'iso' ? date.toISOString() : String(toSeconds(date));
}
