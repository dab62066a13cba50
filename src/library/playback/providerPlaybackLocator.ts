import { isLibrarySection } from '../keys/librarySection';
import type { ProviderPlaybackLocator } from '../libraryTypes';

function filledText(value: unknown): string | undefined {
  return (typeof value === 'string' && value.trim()) || undefined;
}

/** The locator as far as it is valid; `undefined` when it names no item of a portal. */
export function normalizeProviderPlaybackLocator(value: unknown): ProviderPlaybackLocator | undefined {
  const given = (value ?? {}) as Record<keyof ProviderPlaybackLocator, unknown>;
  const { source, section } = given;
  const remoteId = filledText(given.remoteId);
  if (source !== 'stalker-api' || !isLibrarySection(section) || !remoteId) return undefined;

  const locator: ProviderPlaybackLocator = { source, section, remoteId };
  for (const field of ['categoryId', 'command', 'seriesId', 'episodeId'] as const) {
    const text = filledText(given[field]);
    if (text) locator[field] = text;
  }
  const episodeNumber = given.episodeNumber as number;
  if (Number.isSafeInteger(episodeNumber) && episodeNumber > 0) locator.episodeNumber = episodeNumber;
  return locator;
}

/** The locator as it may be stored: the portal's command is volatile and can hold a token. */
export function getPersistedProviderPlaybackLocator(value: unknown): ProviderPlaybackLocator | undefined {
  const locator = normalizeProviderPlaybackLocator(value);
  delete locator?.command;
  return locator;
}

export function getPersistedProviderEpisode<T extends { playbackLocator?: ProviderPlaybackLocator }>(
  episode: T,
): T {
  const { playbackLocator, ...rest } = episode;
  const persisted = getPersistedProviderPlaybackLocator(playbackLocator);
  return (persisted ? { ...rest, playbackLocator: persisted } : rest) as T;
}

interface WithSeasons {
  seasons: { episodes: { playbackLocator?: ProviderPlaybackLocator }[] }[];
}

export function getPersistedProviderSeriesDetails<T extends WithSeasons>(details: T): T {
  const seasons = details.seasons.map((season) => ({
    ...season,
    episodes: season.episodes.map(getPersistedProviderEpisode),
  }));
  return { ...details, seasons };
}
