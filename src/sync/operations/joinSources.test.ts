/*
 * Checks how joinSources brings two sides together, with digests made by webCrypto. A case is a
 * row of short contents: what was agreed, what is here, what is there, and what should come of it.
 * Both sides are unfolded into complete sources, the agreed content is reduced to its digests, and
 * the joined source is compared as a whole, so a stray change in another field fails the case too.
 * Where people have to be asked, the case holds a result for either answer. Single tests pass
 * further terms, such as what was sent before.
 */
import { expect, test } from 'vitest';
import type { FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import { normalizeLibraryCustomizationState } from '../../library/customization/normalizeLibraryCustomizationState';
import { webCrypto } from '../../native/syncCrypto/webCrypto';
import { type DigestedSource, digestContent } from '../formats/contentDigest';
import type { ProviderSyncSource } from '../formats/ProviderSyncSource';
import { type JoinedSources, joinSources, type SourcesToJoin } from './joinSources';

/** What the cases are about, in few words. */
interface Content {
  /** Each by its id, which is also its name and its login; or with others. */
  providers?: (string | Provider)[];
  guides?: string[];
  /** In the person's own order, should there be one. */
  favorites?: string[];
  isOrdered?: boolean;
  /** Titles with the hour at which they were watched last. */
  watched?: Record<string, number>;
  /** The addresses at which they were found. */
  addresses?: Record<string, string>;
  live?: object;
  /** By provider, where it is not "home". */
  library?: Record<string, object>;
  userAgent?: string;
  shown?: string;
}

interface Provider {
  id: string;
  name?: string;
  login?: string;
  url?: string;
  icon?: string;
  epgUrl?: string;
  additionalEpgUrls?: string[];
}

/**
 * The title a becomes home:movie:a, while club:movie:1 already names its provider and stays as it
 * is.
 */
const idOf = (title: string) => (title.includes(':') ? title : `home:movie:${title}`);

function sourceOf({ providers = ['home'], favorites = [], isOrdered, watched = {}, ...rest }: Content) {
  const entryOf = (title: string) => {
    const [providerId, , name] = idOf(title).split(':');
    return { id: idOf(title), libraryKey: idOf(title), providerId, type: 'vod', name };
  };
  // Hearts get minus the code of their last character as their time, so a (-97) counts as newer
  // than b (-98) and comes first, whatever the sequence in the case. That sequence matters only
  // with isOrdered, which copies it into favoriteOrder. Films are sorted by their hour, newest
  // first. The customization is normalized for inputs and expectations alike.
  return {
    profiles: providers
      .map((provider) => (typeof provider === 'string' ? { id: provider } : provider))
      .map(({ id, name = id, login = id, ...others }) => {
        // The login ends up as the host, so two providers with one login have the same address
        // whatever their ids are. The other fields come last, so a url given in the case wins over
        // this one.
        return { id, name, type: 'm3u', url: `http://${login}.example`, ...others };
      }),
    currentProviderId: rest.shown ?? null,
    providerUserAgent: rest.userAgent ?? '',
    globalAdditionalEpgUrls: rest.guides ?? [],
    libraryCustomization: normalizeLibraryCustomizationState({
      profiles: Object.fromEntries(
        Object.entries({ ...(rest.live && { home: rest.live }), ...rest.library }).map(([id, live]) => [
          id,
          { live },
        ]),
      ),
      favoriteOrder: isOrdered ? favorites.map(idOf) : undefined,
    }),
    favorites: [...favorites]
      .map(
        (title) =>
          ({ ...entryOf(title), addedAt: -idOf(title).charCodeAt(idOf(title).length - 1) }) as FavoriteItem,
      )
      .sort((one, other) => other.addedAt - one.addedAt),
    recentlyWatched: Object.entries(watched)
      .map(([title, lastWatchedAt]) => {
        const directSource = rest.addresses?.[title];
        return {
          ...entryOf(title),
          lastWatchedAt,
          ...(directSource && { directSource }),
        } as RecentlyWatchedItem;
      })
      .sort((one, other) => other.lastWatchedAt - one.lastWatchedAt),
  } as ProviderSyncSource;
}

async function digested(content: Content): Promise<DigestedSource> {
  const source = sourceOf(content);
  return { source, digests: await digestContent(source, webCrypto) };
}

/** Only people can tell whose counts; what comes of either answer. */
interface Question {
  here: Content;
  there: Content;
}

/**
 * An agreed undefined means that there are no notes at all, while {} means notes of a household
 * that has the provider "home" and no hearts. Only with notes can something missing on one side be
 * told to have been removed.
 */
type Case = [string, agreed: Content | undefined, here: Content, there: Content, joined: Content | Question];

async function join(
  [, agreed, here, there]: Case,
  terms: Partial<SourcesToJoin> = {},
): Promise<JoinedSources> {
  // Only the digests go on, not the agreed source: the join can recognize a former value, but it
  // cannot read it.
  const agreement = agreed ? (await digested(agreed)).digests : {};
  const sides = { local: await digested(here), remote: await digested(there) };
  // The terms come last, so they can replace even the agreed digests, as the test with notes of
  // earlier versions does.
  return joinSources({ agreed: agreement, ...sides, ...terms }, webCrypto);
}

const isQuestion = (joined: Content | Question): joined is Question => 'here' in joined;

/**
 * Joins once without an answer and checks whether people would be asked. If not, that source must
 * be the expected one. If so, its source is not compared; the join runs again with here and then
 * with there as the answer, and each has to give its own result with no question left.
 */
async function expectJoined(given: Case): Promise<void> {
  const [, , , , joined] = given;
  const { source, hasQuestion } = await join(given);
  expect(hasQuestion).toBe(isQuestion(joined));
  if (!isQuestion(joined)) return expect(source).toEqual(sourceOf(joined));
  for (const answer of ['here', 'there'] as const) {
    expect(await join(given, { answer })).toEqual({ source: sourceOf(joined[answer]), hasQuestion: false });
  }
}

/**
 * One heart is enough to go through the rule. It goes where it was agreed and one side lacks it,
 * and it stays where one side has newly added it. With agreed undefined nothing counts as removed,
 * so it stays as well.
 */
const HEART = { favorites: ['a'] };
const OTHER_HEART = { favorites: ['b'] };

// What both knew, what is here, what is there, what comes of it.
test.each<Case>([
  ['what both still have', HEART, HEART, HEART, HEART],
  ['what one has removed', HEART, {}, HEART, {}],
  ['what the other has removed', HEART, HEART, {}, {}],
  ['what both have removed', HEART, {}, {}, {}],
  ['what one has added', {}, HEART, {}, HEART],
  ['what the other has added', {}, {}, HEART, HEART],
  ['what both have added', {}, HEART, HEART, HEART],
  ['what each has added', {}, HEART, OTHER_HEART, { favorites: ['a', 'b'] }],
  ['what only one has, and no note tells of', undefined, HEART, {}, HEART],
  ['what only the other has, and no note tells of', undefined, {}, HEART, HEART],
  ['what one has changed', { userAgent: 'a' }, { userAgent: 'b' }, { userAgent: 'a' }, { userAgent: 'b' }],
  [
    'what the other has changed',
    { userAgent: 'a' },
    { userAgent: 'a' },
    { userAgent: 'b' },
    { userAgent: 'b' },
  ],
  [
    "what both have changed: the cloud's counts",
    { userAgent: 'a' },
    { userAgent: 'b' },
    { userAgent: 'c' },
    { userAgent: 'c' },
  ],
])('the rule: %s', async (...given) => expectJoined(given));

/**
 * Its login is club, taken from the id. A case that types it in under another id must give that
 * login too, or the join would not see the same account.
 */
const CLUB = { id: 'club', name: 'Club' };
/**
 * A heart and a lock that belong to club, to see whether they go, stay or change their id along
 * with the provider.
 */
const IN_CLUB = { favorites: ['club:movie:1'], library: { club: { adultProtectedItemIds: ['1'] } } };

// Some cases need following step by step. With the logins x and y people are asked, but the hearts
// are the same for both answers: from a, b the other side removed a and this side added c, which
// leaves b, c. Where club was typed in here as mine, mine:movie:1 becomes club:movie:1 and the
// shown provider follows. In the last case Film keeps its newer hour 3 but loses its address,
// which was found with the former login, while Other gets the address from the side with the new
// login.
test.each<Case>([
  [
    'a new name here, and a new login there',
    { providers: ['home'] },
    { providers: [{ id: 'home', name: 'Our TV' }] },
    { providers: [{ id: 'home', login: 'new' }] },
    { providers: [{ id: 'home', name: 'Our TV', login: 'new' }] },
  ],
  [
    "a new picture on both: the cloud's counts",
    {},
    { providers: [{ id: 'home', icon: 'star' }] },
    { providers: [{ id: 'home', icon: 'moon' }] },
    { providers: [{ id: 'home', icon: 'moon' }] },
  ],
  [
    'another provider on each',
    {},
    { providers: ['home', 'a'] },
    { providers: ['home', 'b'] },
    { providers: ['home', 'b', 'a'] },
  ],
  [
    'two new logins of one provider, and all else that was set beside them',
    { providers: ['home', 'club'], favorites: ['a', 'b'] },
    { providers: [{ id: 'home', login: 'x' }, 'club'], favorites: ['a', 'b', 'c'] },
    { providers: [{ id: 'home', login: 'y' }], favorites: ['b'] },
    {
      here: { providers: [{ id: 'home', login: 'x' }], favorites: ['b', 'c'] },
      there: { providers: [{ id: 'home', login: 'y' }], favorites: ['b', 'c'] },
    },
  ],
  [
    'a provider that one has removed, with all that the other has done in it',
    { providers: ['home', 'club'], shown: 'club' },
    {
      providers: ['home', 'club'],
      shown: 'club',
      favorites: ['club:movie:1', 'a'],
      watched: { 'club:movie:2': 1 },
      library: { club: { adultProtectedItemIds: ['1'] } },
    },
    { providers: ['home'], shown: 'home' },
    { providers: ['home'], shown: 'home', favorites: ['a'] },
  ],
  [
    'one that the other has renamed meanwhile: it stays, with all that was in it',
    { providers: ['home', CLUB], ...IN_CLUB },
    { providers: ['home'] },
    { providers: ['home', { ...CLUB, name: 'Ours' }], ...IN_CLUB },
    { providers: ['home', { ...CLUB, name: 'Ours' }], ...IN_CLUB },
  ],
  [
    'one that was given a new login here meanwhile',
    { providers: ['home', CLUB], ...IN_CLUB },
    { providers: ['home', { ...CLUB, login: 'new' }], ...IN_CLUB },
    { providers: ['home'] },
    { providers: ['home', { ...CLUB, login: 'new' }], ...IN_CLUB },
  ],
  [
    'one that was typed in on both: what was liked and locked in it is under one id',
    {},
    {
      providers: ['home', { ...CLUB, id: 'mine', login: 'club' }],
      shown: 'mine',
      favorites: ['mine:movie:1'],
      library: { mine: { adultProtectedItemIds: ['1'] } },
    },
    { providers: ['home', CLUB], favorites: ['club:movie:2'] },
    {
      providers: ['home', CLUB],
      shown: 'club',
      favorites: ['club:movie:1', 'club:movie:2'],
      library: { club: { adultProtectedItemIds: ['1'] } },
    },
  ],
  [
    'one that was removed here and typed anew: its marks were not removed',
    { providers: ['home', CLUB], ...IN_CLUB },
    { providers: ['home', { ...CLUB, id: 'anew', login: 'club' }], favorites: ['anew:movie:3'] },
    { providers: ['home', CLUB], ...IN_CLUB },
    { providers: ['home', CLUB], ...IN_CLUB, favorites: ['club:movie:1', 'club:movie:3'] },
  ],
  [
    'one that was typed anew here, while it was given a new login there',
    { providers: [CLUB], ...IN_CLUB },
    { providers: [{ ...CLUB, id: 'anew', login: 'club' }] },
    { providers: [{ ...CLUB, login: 'new' }], ...IN_CLUB },
    { providers: [{ ...CLUB, login: 'new' }], ...IN_CLUB },
  ],
  [
    'one that was typed anew there, while it was given a new login here',
    { providers: [CLUB], ...IN_CLUB },
    { providers: [{ ...CLUB, login: 'new' }], ...IN_CLUB },
    { providers: [{ ...CLUB, id: 'anew', login: 'club' }] },
    {
      providers: [{ ...CLUB, id: 'anew', login: 'new' }],
      favorites: ['anew:movie:1'],
      library: { anew: { adultProtectedItemIds: ['1'] } },
    },
  ],
  [
    'a new login that one has given to the provider, and the other has typed in beside it',
    { providers: [CLUB] },
    { providers: [{ ...CLUB, login: 'new' }], favorites: ['club:movie:1'] },
    {
      providers: [CLUB, { id: 'second', login: 'new' }],
      favorites: ['second:movie:2'],
      library: { second: { adultProtectedItemIds: ['2'] } },
    },
    {
      providers: [{ ...CLUB, login: 'new' }],
      favorites: ['club:movie:1', 'club:movie:2'],
      library: { club: { adultProtectedItemIds: ['2'] } },
    },
  ],
  [
    'the same with the sides changed',
    { providers: [CLUB] },
    { providers: [CLUB, { id: 'second', login: 'new' }], favorites: ['second:movie:2'] },
    { providers: [{ ...CLUB, login: 'new' }], favorites: ['club:movie:1'] },
    { providers: [{ ...CLUB, login: 'new' }], favorites: ['club:movie:1', 'club:movie:2'] },
  ],
  [
    'guides for all and for one provider',
    { guides: ['http://a', 'http://b'], providers: [{ id: 'home', additionalEpgUrls: ['http://x'] }] },
    {
      guides: ['http://b', 'http://c'],
      providers: [{ id: 'home', additionalEpgUrls: ['http://x', 'http://y'] }],
    },
    {
      guides: ['http://a', 'http://b', 'http://d'],
      providers: [{ id: 'home', additionalEpgUrls: ['http://z'] }],
    },
    {
      guides: ['http://b', 'http://d', 'http://c'],
      providers: [{ id: 'home', additionalEpgUrls: ['http://z', 'http://y'] }],
    },
  ],
  [
    "two guides of its own for one provider: the cloud's is its own, and none is lost",
    {},
    { providers: [{ id: 'home', epgUrl: 'http://x' }] },
    { providers: [{ id: 'home', epgUrl: 'http://y' }] },
    { providers: [{ id: 'home', epgUrl: 'http://y', additionalEpgUrls: ['http://x'] }] },
  ],
  [
    'the address of a film that was found with the former login',
    { watched: { Film: 1, Other: 2 }, addresses: { Film: 'http://old/1', Other: 'http://old/2' } },
    { watched: { Film: 3, Other: 2 }, addresses: { Film: 'http://old/1', Other: 'http://old/2' } },
    {
      providers: [{ id: 'home', login: 'new' }],
      watched: { Film: 1, Other: 2 },
      addresses: { Other: 'http://new/2' },
    },
    {
      providers: [{ id: 'home', login: 'new' }],
      watched: { Film: 3, Other: 2 },
      addresses: { Other: 'http://new/2' },
    },
  ],
])('of providers, it joins %s', async (...given) => expectJoined(given));

/**
 * Each character is a title of its own: cab stands for the hearts c, a, b in this order. The rest
 * comes first, so that its favorites cannot replace them.
 */
const ordered = (favorites: string, rest: Content = {}): Content => ({
  ...rest,
  favorites: [...favorites],
  isOrdered: true,
});

// People are asked only where both sides have put what was there before into different sequences:
// cab and bac, both from abc, need an answer. Newcomers lead to no question: abcd and abdc, both
// from ab, give the cloud's abdc. A new order takes in what the other side did meanwhile: cab here
// and acd there, both from abc, give cad, as b was removed there and d added. An order that one
// side merely lacks is not taken away from the other.
test.each<Case>([
  [
    'an order made anew on one, and a heart added on the other',
    ordered('abc'),
    ordered('cab'),
    ordered('acd'),
    ordered('cad'),
  ],
  [
    'two orders made anew',
    ordered('abc'),
    ordered('cab'),
    ordered('bac'),
    { here: ordered('cab'), there: ordered('bac') },
  ],
  [
    'the first order of each',
    { favorites: ['a', 'b'] },
    ordered('ab'),
    ordered('ba'),
    { here: ordered('ab'), there: ordered('ba') },
  ],
  ['the same first order of both', { favorites: ['a', 'b'] }, ordered('ba'), ordered('ba'), ordered('ba')],
  [
    'two hearts that were set on both in another sequence',
    ordered('ab'),
    ordered('abcd'),
    ordered('abdc'),
    ordered('abdc'),
  ],
  ['the same in an order that had none yet', ordered(''), ordered('cd'), ordered('dc'), ordered('dc')],
  [
    'a heart that was set at the front',
    ordered('ab'),
    ordered('cab'),
    ordered('ab', { watched: { Film: 1 } }),
    ordered('cab', { watched: { Film: 1 } }),
  ],
  [
    'an order that only one side has',
    { favorites: ['a', 'b'] },
    ordered('ba'),
    { favorites: ['a', 'b', 'c'] },
    ordered('bac'),
  ],
  ['the same with the sides changed', ordered('ba'), { favorites: ['a', 'b'] }, ordered('ba'), ordered('ba')],
  [
    'two orders of the same categories',
    { live: { categoryOrder: ['a', 'b', 'c'] } },
    { live: { categoryOrder: ['b', 'a', 'c'] } },
    { live: { categoryOrder: ['c', 'a', 'b'] } },
    {
      here: { live: { categoryOrder: ['b', 'a', 'c'] } },
      there: { live: { categoryOrder: ['c', 'a', 'b'] } },
    },
  ],
  [
    'two orders of categories that differ only in what is new',
    { live: { categoryOrder: ['a', 'b'] } },
    { live: { categoryOrder: ['a', 'b', 'x'] } },
    { live: { categoryOrder: ['y', 'a', 'b'] } },
    { live: { categoryOrder: ['y', 'a', 'b', 'x'] } },
  ],
  [
    'the order of categories that only one side still has',
    { live: { categoryOrder: ['b', 'a'], hiddenItemIds: ['1'] } },
    { live: { hiddenItemIds: ['1'] } },
    { live: { categoryOrder: ['b', 'a'] } },
    { live: { categoryOrder: ['b', 'a'] } },
  ],
])('of orders, it joins %s', async (...given) => expectJoined(given));

// The later hour does not simply win: a film agreed at 9 that stands at 2 here and still at 9
// there comes out at 2, since only this side has changed it. Where both have changed it, 5 and 6
// give 6. Channels are joined one by one: hidden 1, 2 became 2, 3 here and stayed as they were
// there, so 1 goes and 3 is added. The match of channel 1 goes because the other side has removed
// it, while the new one of channel 2 stays.
test.each<Case>([
  [
    'films watched on both, the one at its newer place',
    { watched: { Old: 1, Both: 2 } },
    { watched: { Old: 1, Both: 5, Here: 4 } },
    { watched: { Old: 1, Both: 6, There: 3 } },
    { watched: { Old: 1, Both: 6, Here: 4, There: 3 } },
  ],
  [
    'a film that only one has gone on with, whose clock is behind',
    { watched: { Film: 9 } },
    { watched: { Film: 2 } },
    { watched: { Film: 9, Other: 8 } },
    { watched: { Film: 2, Other: 8 } },
  ],
  [
    'a film that one has removed, and one that the other has gone on with',
    { watched: { Gone: 1, Kept: 2, Other: 3 } },
    { watched: { Other: 3, New: 4 } },
    { watched: { Gone: 1, Kept: 5, Other: 3 } },
    { watched: { Kept: 5, Other: 3, New: 4 } },
  ],
  [
    'channels hidden, shown again, locked and matched on both',
    { live: { hiddenItemIds: ['1', '2'], epgChannelIdByItemId: { 1: 'one' } } },
    { live: { hiddenItemIds: ['2', '3'], epgChannelIdByItemId: { 1: 'one', 2: 'two' } } },
    { live: { hiddenItemIds: ['1', '2'], adultProtectedItemIds: ['4'] } },
    { live: { hiddenItemIds: ['2', '3'], adultProtectedItemIds: ['4'], epgChannelIdByItemId: { 2: 'two' } } },
  ],
  [
    'the first order of categories, and the first hidden channel',
    {},
    { live: { hiddenItemIds: ['1'] } },
    { live: { categoryOrder: ['b', 'a'] } },
    { live: { hiddenItemIds: ['1'], categoryOrder: ['b', 'a'] } },
  ],
  [
    'a provider added here, while the other shows its own',
    { shown: 'home' },
    { providers: ['home', 'club'], shown: 'club' },
    { shown: 'home', favorites: ['a'] },
    { providers: ['home', 'club'], shown: 'club', favorites: ['a'] },
  ],
])('of all else, it joins %s', async (...given) => expectJoined(given));

// What was sent earlier may or may not have arrived, so the same changes are joined with a cloud
// that has them and with one that has not. Either way this side's present state has to win, and
// nobody is asked.
test('what this device has sent before is no change of somebody else, and nothing goes where it has not arrived', async () => {
  const before = { userAgent: 'a', favorites: ['a'] };
  const sentThen = { userAgent: 'b', favorites: ['a', 'b', 'c'], providers: [{ id: 'home', login: 'new' }] };
  // The digests of providers are kept apart from the others, and the login sent earlier is
  // recognized by them, so both lists are passed on as sent.
  const { things, providerThings } = (await digested(sentThen)).digests;
  const here = { userAgent: 'c', favorites: ['a', 'c'], providers: [{ id: 'home', login: 'newer' }] };
  // With sentThen there, b must not come back as somebody else's heart, since it was removed here
  // after sending. With before there, c is missing because it has not arrived, and that must not
  // count as a removal.
  for (const there of [sentThen, before]) {
    const joined = await join(['', before, here, there, here], { sent: [...things, ...providerThings] });
    expect(joined).toEqual({ source: sourceOf(here), hasQuestion: false });
  }
});

// Without digests of single providers, a removal can be told only if one side still has the whole
// list as it was. If both lists have changed, club is not known as agreed, so it counts as new
// there and comes back with its heart and its lock.
test('notes of earlier versions know no single providers: one that was removed just then comes back, whole', async () => {
  const before = { providers: ['home', CLUB], ...IN_CLUB };
  const {
    digests: { things, providersDigest, contentDigest },
  } = await digested(before);
  const agreed = { things, providersDigest, contentDigest };
  // The new name changes the list there, while club is gone from the list here, so neither side
  // has the agreed providersDigest.
  const renamed = [{ id: 'home', name: 'Our TV' }];
  const bothChanged: Case = [
    '',
    undefined,
    { providers: ['home'] },
    { ...before, providers: [...renamed, CLUB] },
    {},
  ];
  expect((await join(bothChanged, { agreed })).source).toEqual(
    sourceOf({ ...before, providers: [...renamed, CLUB] }),
  );
  // Where one side still has the list as it was, it is known all the same.
  const oneChanged: Case = ['', undefined, { providers: ['home'] }, { ...before, watched: { Film: 1 } }, {}];
  // The list there is as agreed, so that side's own provider digests are used: club is known and
  // goes with all that was in it, while the film watched there stays.
  expect((await join(oneChanged, { agreed })).source).toEqual(sourceOf({ watched: { Film: 1 } }));
});

// An outdated side makes whatever it lacks count as absent and not as removed, so club, the lock 2
// and the heart c stay. The answer is passed over as well and the preferred side takes its place,
// which is why all three rounds have to give the same.
test('a cloud that is back at an earlier state takes nothing, whatever people answer', async () => {
  const now = {
    ...ordered('abc'),
    providers: [{ id: 'home', login: 'new' }, CLUB],
    live: { adultProtectedItemIds: ['1', '2'] },
    userAgent: 'new',
  };
  const earlier = { ...ordered('ba'), live: { adultProtectedItemIds: ['1'] }, userAgent: 'old' };
  // All that is here was agreed, apart from the film. The older login, order and user agent there
  // are not among the agreed things and must still not pass for new changes.
  const back: Case = ['', now, { ...now, watched: { Film: 1 } }, earlier, {}];
  for (const answer of ['here', 'there', undefined] as const) {
    expect(await join(back, { isOutdatedThere: true, preferred: 'here', answer })).toEqual({
      source: sourceOf({ ...now, watched: { Film: 1 } }),
      hasQuestion: false,
    });
  }
});

// The preferred side is left at its default, there, and even so cab stays: abc is what was agreed,
// so the other side has nothing new to set against it.
test('an order made here stays when another television has brought the former one back to such a cloud', async () => {
  const back: Case = ['', ordered('abc'), ordered('cab'), ordered('abc'), {}];
  const { source } = await join(back, { isOutdatedThere: true });
  expect(source).toEqual(sourceOf(ordered('cab')));
});

// The other side holds a state that this device has replaced. The agreed notes do not know that
// state, so its order bca looks like a new one beside cab, and people would be asked.
test('what was replaced here is no change of whoever brings it back, and asks nobody', async () => {
  const agreed = { userAgent: 'old', ...ordered('abc') };
  const before = { userAgent: 'former', ...ordered('bca') };
  const here = { userAgent: 'new', ...ordered('cab') };
  const { things } = (await digested(before)).digests;
  const back: Case = ['', agreed, here, before, {}];
  // Without former the question does arise, so the next check shows that former is what settles
  // it.
  expect((await join(back)).hasQuestion).toBe(true);
  // With the digests of that state in former, its order and its user agent are recognized as
  // merely brought back, and this side's values stay although there is preferred by default.
  expect(await join(back, { former: things })).toEqual({ source: sourceOf(here), hasQuestion: false });
});

const LOCKED = { adultProtectedItemIds: ['1'], hiddenItemIds: ['2'], epgChannelIdByItemId: { 3: 'three' } };

// The household's list of providers counts: "typed anew" has the login of home and becomes home,
// while cabin is unknown there and is dropped with all that is in it. An opened lock is not
// brought along: 7 stays locked and 1 is added behind it. For a former member the notes still tell
// removals: of the agreed locks 5, 6 the household has dropped 5, so it goes; 6, opened only on
// the device, stays, and 1 is added, which gives 6, 1. The heart b, removed on the device, goes as
// well.
test.each<Case>([
  [
    'brings along what it has made of the providers there, but neither others nor what it has opened',
    undefined,
    {
      providers: [{ id: 'typed anew', name: 'Our TV', login: 'home' }, 'cabin'],
      favorites: ['typed anew:movie:1', 'cabin:movie:1'],
      watched: { 'typed anew:movie:2': 5 },
      library: { 'typed anew': { ...LOCKED, adultAllowedItemIds: ['7'] }, cabin: LOCKED },
    },
    { live: { adultProtectedItemIds: ['7'] }, shown: 'home' },
    {
      favorites: ['home:movie:1'],
      watched: { 'home:movie:2': 5 },
      live: { ...LOCKED, adultProtectedItemIds: ['7', '1'] },
      shown: 'home',
    },
  ],
  [
    'lists one account twice: the household has it once, with what was made of either',
    undefined,
    {
      providers: ['home', { id: 'second', login: 'home' }],
      favorites: ['a', 'second:movie:b'],
      live: { adultProtectedItemIds: ['1'] },
      library: { second: { adultProtectedItemIds: ['2'] } },
    },
    { live: { adultProtectedItemIds: ['3'] } },
    { favorites: ['a', 'b'], live: { adultProtectedItemIds: ['3', '1', '2'] } },
  ],
  [
    'lists it with both kinds of connection, too',
    undefined,
    {
      providers: ['home', { id: 'second', url: 'https://home.example' }],
      favorites: ['a', 'second:movie:b'],
      library: { second: { adultProtectedItemIds: ['2'] } },
    },
    {},
    { favorites: ['a', 'b'], live: { adultProtectedItemIds: ['2'] } },
  ],
  [
    'has been a member, and brings what was set since, though not what was opened',
    { live: { adultProtectedItemIds: ['5', '6'] }, favorites: ['a', 'b'] },
    { live: { adultProtectedItemIds: ['1', '5'], adultAllowedItemIds: ['6'] }, favorites: ['a', 'c'] },
    { live: { adultProtectedItemIds: ['6'] }, favorites: ['a', 'b'], providers: ['home', 'club'] },
    { live: { adultProtectedItemIds: ['6', '1'] }, favorites: ['a', 'c'], providers: ['home', 'club'] },
  ],
  [
    "has another order and another login: the household's count, and nobody is asked",
    undefined,
    ordered('ab', { providers: [{ id: 'home', login: 'x' }] }),
    ordered('ba'),
    ordered('ba'),
  ],
])('a device that joins %s', async (...given) => {
  // Joining also makes the preferred side, there by default, stand in for an answer, so differing
  // logins and orders are settled for the household without a question.
  const joined = await join(given, { isJoining: true });
  // The cast holds because no case in this table expects a question.
  expect(joined).toEqual({ source: sourceOf(given[4] as Content), hasQuestion: false });
});
