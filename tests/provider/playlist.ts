import type { Catalogue, Programme } from './catalogue';
import { COUNTRIES } from './names';

export const escapeXml = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

export interface PlaylistForm {
  /** Every second channel of a country is another quality of the one before. */
  sharesGuideIds?: boolean;
  /** The guide ids are the places in the list. */
  countsGuideIds?: boolean;
  groupOf?(category: string): string;
  /** It tells of no recordings. */
  hasNoCatchup?: boolean;
}

/** `addressOf` gives the address of a stream's file. */
export function* playlist(
  catalogue: Catalogue,
  origin: string,
  addressOf: (file: string) => string,
  { sharesGuideIds, countsGuideIds, hasNoCatchup, groupOf = (category) => category }: PlaylistForm = {},
): Generator<string> {
  yield '#EXTM3U\n';
  for (let index = 0; index < catalogue.size.channels; index += 1) {
    const channel = catalogue.channel(index);
    const isOther = sharesGuideIds && index % (2 * COUNTRIES.length) >= COUNTRIES.length;
    const { tvgId: ownId } = isOther ? catalogue.channel(index - COUNTRIES.length) : channel;
    const tvgId = countsGuideIds ? index + 1 : ownId;
    const catchup =
      channel.archiveDays && !hasNoCatchup
        ? ` catchup="append" catchup-days="${channel.archiveDays}" catchup-source="?utc=\${start}&lutc=\${timestamp}"`
        : '';
    yield `#EXTINF:-1 tvg-id="${tvgId}" tvg-name="${channel.name}" tvg-logo="${origin}/logo/${channel.id}.svg" group-title="${groupOf(channel.category.name)}"${catchup},${channel.name}\n${addressOf(`live/${channel.id}${channel.extension && `.${channel.extension}`}`)}\n`;
  }
  for (let index = 0; index < catalogue.size.movies; index += 1) {
    const movie = catalogue.movie(index);
    yield `#EXTINF:-1 tvg-logo="${origin}/poster/${movie.id}.svg" group-title="${groupOf(movie.category.name)}",${movie.name}\n${addressOf(`movie/${movie.id}.${movie.extension}`)}\n`;
  }
  for (let index = 0; index < catalogue.size.series; index += 1) {
    const series = catalogue.series(index);
    for (const [season, episodes] of series.seasons.entries()) {
      for (let episode = 1; episode <= episodes; episode += 1) {
        const place = `S${String(season + 1).padStart(2, '0')}E${String(episode).padStart(2, '0')}`;
        yield `#EXTINF:-1 tvg-logo="${origin}/poster/${series.id}.svg" group-title="${groupOf(series.category.name)}",${series.name} ${place}\n${addressOf(`series/${series.id * 1000 + season * 100 + episode}.mp4`)}\n`;
      }
    }
  }
}

const xmltvTime = (ms: number) => `${new Date(ms).toISOString().replace(/[-:T]/g, '').slice(0, 14)} +0000`;

const programmeXml = (tvgId: string, programme: Programme) =>
  `<programme start="${xmltvTime(programme.startMs)}" stop="${xmltvTime(programme.endMs)}" channel="${escapeXml(tvgId)}"><title lang="en">${escapeXml(programme.title)}</title><desc lang="en">${escapeXml(programme.description)}</desc></programme>\n`;

export function* xmltv(catalogue: Catalogue, fromMs: number, toMs: number): Generator<string> {
  yield '<?xml version="1.0" encoding="UTF-8"?>\n<!DOCTYPE tv SYSTEM "xmltv.dtd">\n<tv generator-info-name="stand-in">\n';
  for (let index = 0; index < catalogue.size.channels; index += 1) {
    const channel = catalogue.channel(index);
    yield `<channel id="${escapeXml(channel.tvgId)}"><display-name>${escapeXml(channel.name)}</display-name></channel>\n`;
  }
  for (let index = 0; index < catalogue.size.channels; index += 1) {
    const channel = catalogue.channel(index);
    for (const programme of catalogue.programmes(channel.id, fromMs, toMs)) {
      yield programmeXml(channel.tvgId, programme);
    }
  }
  yield '</tv>\n';
}
