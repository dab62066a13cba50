/*
 * Pins down how provider replies and library items become one set of metadata: where facts are
 * looked for, which source wins, and how an id becomes a lookup key.
 */
import { expect, test } from 'vitest';
import { buildLibraryKey } from '../../library/keys/libraryKey';
import {
  buildMediaInfoMetadataId,
  mergeMediaInfoMetadata,
  normalizeLibraryMediaInfoMetadata,
  normalizeMediaInfoProviderMetadata,
} from './mediaInfoMetadata';

test('a reply is read wherever its facts lie, the details before the list', () => {
  // The blank genre and rating in info must not count as answers: the search goes on to movie_data
  // and finds the list of genres and the rating 0. The description stays with info, although
  // movie_data has the key that is tried first.
  const reply = {
    info: { desc: ' Plain words ', year: 2019.7, genre: '', rating: ' ', backdrop_path: ['', 'b.jpg'] },
    movie_data: {
      plot: 'Not this',
      container_extension: 'mkv',
      rating: 0,
      genres: [{ name: 'Drama' }, 7, 'A, B,'],
    },
    cover: 'c.jpg',
    youtube_trailer: 'not a trailer',
  };
  expect(normalizeMediaInfoProviderMetadata(reply)).toEqual({
    description: 'Plain words',
    year: '2019',
    rating: '0',
    backdrop: 'b.jpg',
    poster: 'c.jpg',
    containerExtension: 'mkv',
    genres: ['Drama', '7', 'A', 'B'],
  });
  expect(normalizeMediaInfoProviderMetadata({ info: { releasedate: '2019-05-01' } }).year).toBe('2019');
  // Replies that tell nothing still give a list of genres, so readers need no check for undefined.
  for (const odd of [null, [], 'text', { unknown: 1 }]) {
    expect(normalizeMediaInfoProviderMetadata(odd)).toEqual({ genres: [] });
  }
});

test('the library fills what the provider leaves open', () => {
  // There is no rating here, so voteAverage gives '7.1'. The description is known to both sides,
  // and the provider's 'New' has to win.
  const film = { id: '1', name: 'Film', streamUrl: '', cover: 'c.jpg', description: 'Old', voteAverage: 7.1 };
  const provider = normalizeMediaInfoProviderMetadata({ info: { plot: 'New', genre: 'Crime' } });
  const merged = mergeMediaInfoMetadata({ provider, library: normalizeLibraryMediaInfoMetadata(film) });
  expect(merged).toMatchObject({ description: 'New', rating: '7.1', poster: 'c.jpg', genres: ['Crime'] });
});

// The kind is left out, so 'movie' applies. In the last row the id is already a full key and stays
// as it is, even though both its provider and its kind differ from those asked for.
test.each([
  [' 42 ', 'p1', buildLibraryKey('p1', 'movie', '42')],
  [42, undefined, '42'],
  [' ', 'p1', ''],
  [buildLibraryKey('p2', 'series', '7'), 'p1', buildLibraryKey('p2', 'series', '7')],
])('the id %j of provider %j is looked up as %j', (id, providerId, key) => {
  expect(buildMediaInfoMetadataId(id, providerId)).toBe(key);
});
