import type { Catalogue, Programme } from '../catalogue';
import { SERVER_TIME_ZONE } from '../streamAddress';
import { type PortalKind, spellNumbers } from './portalKinds';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
/** So long the answer to the first who asks for the whole guide goes to everybody. */
const KEPT_MS = 13 * 60_000;
const MOST_NEXT = 10;
const CHANNELS_ON_PAGE = 10;
/** Today's panel takes no notice of them. */
const OLD_ZONE_NAMES = ['Asia/Calcutta', 'Asia/Saigon', 'Europe/Kiev'];

/** Nothing for a name that nobody knows. */
function offsetOf(timeZone: string, at: number): number | undefined {
  try {
    const format = new Intl.DateTimeFormat('en-US', { timeZone, timeZoneName: 'longOffset' });
    const name = format.formatToParts(at).find(({ type }) => type === 'timeZoneName')?.value ?? '';
    const [, sign = '+', hours = 0, minutes = 0] = /([+-])(\d+):(\d+)/.exec(name) ?? [];
    return (sign === '-' ? -1 : 1) * (Number(hours) * HOUR_MS + Number(minutes) * 60_000);
  } catch {
    return undefined;
  }
}

/** What a portal tells of the programmes. None can be asked for some channels, but for one, or all. */
export class PortalGuide {
  #whole: { madeAt: number; data: object } | undefined;

  constructor(
    readonly kind: PortalKind,
    readonly catalogue: Catalogue,
  ) {}

  /** @param timeZone as the device names it */
  reply(action: string, query: URLSearchParams, timeZone: string, now: number): object | undefined {
    const { kind } = this;
    const isOldName = kind === 'new panel' && OLD_ZONE_NAMES.includes(timeZone);
    const shown = (isOldName ? undefined : offsetOf(timeZone, now)) ?? SERVER_TIME_ZONE.hours * HOUR_MS;
    const write = (programme: Programme) => this.#write(programme, shown);
    const id = Number(query.get('ch_id'));
    const from = (start: number, end: number) => [...this.catalogue.programmes(id, start, end)];
    switch (`${query.get('type')} ${action}`) {
      case 'itv get_epg_info':
        if (kind === 'new panel') return { data: [] };
        return { data: this.#wholeGuide(Number(query.get('period')) || 3, write, now) };
      case 'itv get_short_epg': {
        const size = kind === 'old panel' ? 4 : Number(query.get('size')) || (kind === 'new panel' ? 4 : 5);
        const next = from(now, now + 2 * DAY_MS);
        const list = next.slice(0, size);
        // Today's panel has the end of the guide in the last place.
        if (kind === 'new panel' && next.length > size) list[size - 1] = next.at(-1)!;
        return list.map(write);
      }
      case 'epg get_simple_data_table': {
        const day = Date.parse(`${query.get('date') ?? ''}T00:00:00Z`) - shown;
        const size = kind === 'new panel' ? 7 : 10;
        const first = (Math.max(1, Number(query.get('p'))) - 1) * size;
        const all = Number.isNaN(day) ? [] : from(day, day + DAY_MS);
        const counts = spellNumbers(kind, { total_items: all.length, max_page_items: size });
        return { ...counts, cur_page: 0, data: all.slice(first, first + size).map(write) };
      }
      case 'epg get_data_table': {
        if (kind === 'new panel') return [];
        const first = (Math.max(1, Number(query.get('p'))) - 1) * CHANNELS_ON_PAGE;
        const [start = now, end = now + 3 * HOUR_MS] = ['from', 'to'].flatMap((name) => {
          const time = Date.parse(`${query.get(name)?.replace(' ', 'T')}Z`);
          return Number.isNaN(time) ? [] : [time - shown];
        });
        const ids = this.#channelIds();
        const data = ids.slice(first, first + CHANNELS_ON_PAGE).map((channel) => ({
          ch_id: String(channel),
          epg: [...this.catalogue.programmes(channel, start, end)].map(write),
        }));
        const counts = spellNumbers(kind, { total_items: ids.length, max_page_items: CHANNELS_ON_PAGE });
        return { ...counts, cur_page: 0, data };
      }
      case 'epg get_all_program_for_ch': {
        const today = Math.floor((now + shown) / DAY_MS) * DAY_MS - shown;
        const past = kind === 'original portal' ? 3 * DAY_MS : 0;
        return from(today - past, today + 3 * DAY_MS)
          .map(write)
          .map((record) => {
            const { name, start_timestamp, stop_timestamp } = record as Record<string, unknown>;
            return { name, start_timestamp, stop_timestamp };
          });
      }
      default:
        return undefined;
    }
  }

  /** For the channels that are asked for, as no portal does that is known. */
  ofChannels(ids: readonly string[], start: number, end: number): object {
    const write = (programme: Programme) => this.#write(programme, SERVER_TIME_ZONE.hours * HOUR_MS);
    return Object.fromEntries(
      ids.map((id) => [id, [...this.catalogue.programmes(Number(id), start, end)].map(write)]),
    );
  }

  /** The old panel leaves out those for adults. */
  #channelIds(): number[] {
    const channels = Array.from({ length: this.catalogue.size.channels }, (_, index) =>
      this.catalogue.channel(index),
    );
    return channels
      .filter(({ category }) => this.kind === 'original portal' || !category.isAdult)
      .map(({ id }) => id);
  }

  #wholeGuide(hours: number, write: (programme: Programme) => object, now: number): object {
    if (this.kind === 'original portal') {
      const end = now + (hours + 2) * HOUR_MS;
      return this.#byChannel((id) => [...this.catalogue.programmes(id, now, end)].map(write));
    }
    if (!this.#whole || now - this.#whole.madeAt > KEPT_MS) {
      const next = (id: number) =>
        [...this.catalogue.programmes(id, now, now + hours * HOUR_MS)]
          .filter(({ startMs }) => startMs > now)
          .slice(0, MOST_NEXT);
      this.#whole = { madeAt: now, data: this.#byChannel((id) => next(id).map(write)) };
    }
    return this.#whole.data;
  }

  #byChannel(list: (id: number) => object[]): object {
    const lists = this.#channelIds().map((id) => [id, list(id)] as const);
    const filled = lists.filter(([, programmes]) => programmes.length > 0);
    return filled.length > 0 ? Object.fromEntries(filled) : [];
  }

  /** Panels write the times as the device's clock shows them in their own zone. */
  #write({ id, title, description, startMs, endMs }: Programme, shown: number): object {
    const error = this.kind === 'original portal' ? 0 : shown - SERVER_TIME_ZONE.hours * HOUR_MS;
    const textOf = (ms: number) => new Date(ms + shown).toISOString().slice(0, 19).replace('T', ' ');
    return spellNumbers(this.kind, {
      id: id.replace('-', '_'),
      ch_id: Number(id.split('-')[0]),
      name: title,
      descr: description,
      time: textOf(startMs),
      time_to: textOf(endMs),
      start_timestamp: (startMs + error) / 1000,
      stop_timestamp: (endMs + error) / 1000,
      mark_archive: 0,
    });
  }
}
