/*
 * Checks how guide channels are ranked for one channel, which of them are left out, and what is
 * told about each. Keys are built like those of the library, and most checks compare the readable
 * ids inside them.
 */
import { expect, test } from 'vitest';
import { buildLibraryKey } from '../../library/keys/libraryKey';
import type { LibraryChannel } from '../../library/libraryTypes';
import { findEpgCandidates } from './findEpgCandidates';

const key = (id: string, provider = 'tv') => buildLibraryKey(provider, 'live', id);
/**
 * Its present guide channel resembles neither its name nor its ids, so it can only be offered for
 * being the present one.
 */
const channel: LibraryChannel = {
  id: key('77'),
  providerId: 'tv',
  name: 'Das Erste HD',
  url: '',
  tvgId: key('ard.de'),
  epgChannelId: key('zz late'),
};
const idsOf = (keys: string[], others: LibraryChannel[] = []) =>
  findEpgCandidates(channel, keys, [channel, ...others]).map(({ id }) => id);

// The input is reversed, so the order must come from the scores. "Arte" and "Zoom" match nothing
// and tie, which leaves them in the order of their keys; "..." has no letters or digits, scores 0
// and falls out as the ninth.
test('what is most like the channel comes first: its guide id, its name, its own id, then parts of them', () => {
  const ranked = ['ARD.de', 'Das Erste HD', '77', 'ard.de.hd', 'Erste', '7', 'Arte', 'Zoom', '...'];
  expect(idsOf([...ranked].reverse().map((id) => key(id)))).toEqual(ranked.slice(0, 8));
});

test('only the own provider is asked: the guide of another one would be taken for its own', () => {
  expect(idsOf([key('Das Erste HD', 'other'), key('Das Erste HD'), 'no key'])).toEqual(['Das Erste HD']);
});

// All thirteen keys score alike, so a10 to a17 fill the eight places. The present choice is then
// put in front, which makes nine.
test('the present choice is offered even when it is far behind, and one that is taken says by whom', () => {
  const many = Array.from({ length: 12 }, (_, index) => key(`a${index + 10}`));
  const other = { ...channel, id: key('78'), name: 'Arte', epgChannelId: key('a11') };
  const found = findEpgCandidates(channel, [...many, key('zz late')], [channel, other]);
  expect(found).toHaveLength(9);
  expect(found.slice(0, 3)).toEqual([
    { key: key('zz late'), id: 'zz late', isCurrent: true, usedBy: undefined },
    { key: key('a10'), id: 'a10', isCurrent: false, usedBy: undefined },
    { key: key('a11'), id: 'a11', isCurrent: false, usedBy: 'Arte' },
  ]);
});
