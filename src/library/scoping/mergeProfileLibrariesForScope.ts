import type { LibraryChannel, LibraryMovie, LibraryScope, LibrarySeries } from '../libraryTypes';
import { profilesInScope } from './libraryScope';
import { type ProfileIdentity, scopeProviderLibraryItems } from './scopeProviderLibraryItem';

export interface ProfileLibrary {
  channels: LibraryChannel[];
  movies: LibraryMovie[];
  series: LibrarySeries[];
}

function joined<T>(lists: T[][]): T[] {
  return lists.length === 1 ? lists[0]! : lists.flat();
}

/** The libraries of the scope's profiles as one, in the order of the profiles. */
export function mergeProfileLibrariesForScope({
  profiles,
  libraries,
  scope,
}: {
  profiles: readonly ProfileIdentity[];
  libraries: ReadonlyMap<string, ProfileLibrary>;
  scope: LibraryScope;
}): ProfileLibrary {
  const scoped = profilesInScope(profiles, scope).flatMap((profile) => {
    const library = libraries.get(profile.id);
    if (!library) return [];
    return {
      channels: scopeProviderLibraryItems(library.channels, profile),
      movies: scopeProviderLibraryItems(library.movies, profile),
      series: scopeProviderLibraryItems(library.series, profile),
    };
  });
  return {
    channels: joined(scoped.map(({ channels }) => channels)),
    movies: joined(scoped.map(({ movies }) => movies)),
    series: joined(scoped.map(({ series }) => series)),
  };
}
