import type { LibrarySeries } from '../../library/libraryTypes';
import type { Identified, M3USeriesEpisodeEntry } from './playlistItems';

/** The record of a series as it is known from any of its episodes. */
export function createSeriesRecord(
  entry: M3USeriesEpisodeEntry,
  providerOrder: number,
): LibrarySeries & Identified {
  const { seriesId: id, seriesName: name, seriesSignature, cover, group, categoryId } = entry;
  // A series has no address of its own.
  const identity = { locator: '', metadataSignature: seriesSignature };
  return { id, providerOrder, name, cover, group, categoryId, seasons: [], identity };
}

/** Holds whole series with their seasons until the playlist has ended. */
export class SeriesCollector {
  readonly #series = new Map<string, LibrarySeries & Identified>();

  add(entry: M3USeriesEpisodeEntry): void {
    let series = this.#series.get(entry.seriesId);
    if (!series) {
      series = createSeriesRecord(entry, this.#series.size);
      this.#series.set(entry.seriesId, series);
    }
    const { seasonNumber } = entry;
    let season = series.seasons.find((each) => each.seasonNumber === seasonNumber);
    if (!season) {
      season = {
        id: `${entry.seriesId}:season:${seasonNumber}`,
        name: `Season ${seasonNumber}`,
        seasonNumber,
        episodes: [],
      };
      series.seasons.push(season);
    }
    season.episodes.push(entry.episode);
  }

  /** One more than the episodes that the season has. */
  nextEpisode(seriesId: string, seasonNumber: number): number {
    const season = this.#series.get(seriesId)?.seasons.find((each) => each.seasonNumber === seasonNumber);
    return (season?.episodes.length ?? 0) + 1;
  }

  finish(): (LibrarySeries & Identified)[] {
    for (const { seasons } of this.#series.values()) {
      seasons.sort((a, b) => a.seasonNumber - b.seasonNumber);
      for (const { episodes } of seasons) {
        episodes.sort(
          (a, b) =>
            a.episodeNumber - b.episodeNumber ||
            a.name.localeCompare(b.name) ||
            a.streamUrl.localeCompare(b.streamUrl),
        );
      }
    }
    return [...this.#series.values()];
  }
}
