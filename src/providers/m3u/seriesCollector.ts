import type { LibrarySeries } from '../../library/libraryTypes';
import type { M3USeriesEpisodeEntry, WithKeyName } from './playlistItems';

/** The record of a series as it is known from any of its episodes. */
export function createSeriesRecord(
  entry: M3USeriesEpisodeEntry,
  providerOrder: number,
): LibrarySeries & WithKeyName {
  const { seriesId: id, seriesName: name, keyName, cover, group, categoryId } = entry;
  return { id, providerOrder, name, keyName, cover, group, categoryId, seasons: [] };
}

/** Holds whole series with their seasons until the playlist has ended. */
export class SeriesCollector {
  readonly #series = new Map<string, LibrarySeries>();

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

  finish(): LibrarySeries[] {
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
