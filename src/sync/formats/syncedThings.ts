import { fingerprintNumber } from '../../core/fingerprint';
import type { FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import { isRecord } from './jsonChecks';
import type { ProviderSyncSource } from './ProviderSyncSource';

/**
 * By it something that people change is known again. Stored openly, so whatever can hold a login has a text of its own,
 * of which only the digest is stored: a number can be calculated back.
 */
export type Thing = number | string;

/** Where in the settings something stands: the names that lead there. */
export type Place = readonly string[];

/** Lists of single members. All other lists are orders, of which nobody can say whose half is right. */
const COLLECTIONS = new Set([
  'hiddenCategoryKeys',
  'hiddenItemIds',
  'adultProtectedCategoryKeys',
  'adultAllowedCategoryKeys',
  'adultProtectedItemIds',
  'adultAllowedItemIds',
]);

const LIBRARY = 'library';

/** Nothing for what is set for all providers. */
export const providerOfPlace = ([tree, id]: Place): string | undefined => (tree === LIBRARY ? id : undefined);

export const isCollection = (place: Place): boolean => COLLECTIONS.has(place.at(-1) ?? '');

const nameThing = (...parts: (string | number)[]) => fingerprintNumber(parts.join('\n'));

// No two changes of an entry have the same moment. Whatever else it holds may be a login, and these are stored openly.
export const favoriteThing = ({ libraryKey, addedAt }: FavoriteItem) =>
  nameThing('favorite', libraryKey, addedAt);
export const watchedThing = ({ libraryKey, lastWatchedAt }: RecentlyWatchedItem) =>
  nameThing('watched', libraryKey, lastWatchedAt);
export const orderedThing = (libraryKey: string) => nameThing('order', libraryKey);
/** That there is an order at all. */
export const ORDER_THING = nameThing('order');
export const settingThing = (place: Place, value: unknown) => nameThing(...place, JSON.stringify(value));
/** All of it as one thing. */
export const favoriteOrderThing = (order: readonly string[]) => settingThing(['favoriteOrder'], order);

/** What people set without a login in it, as one tree. */
export const settingsOf = ({ providerUserAgent, libraryCustomization }: ProviderSyncSource) => ({
  providerUserAgent,
  [LIBRARY]: libraryCustomization.profiles,
});

function* settingThings(value: unknown, place: Place): Generator<number> {
  if (isRecord(value)) {
    for (const [name, member] of Object.entries(value)) yield* settingThings(member, [...place, name]);
  } else if (Array.isArray(value) && isCollection(place)) {
    for (const member of value) yield settingThing(place, member);
  } else yield settingThing(place, value);
}

/** All that people change one by one and that holds no login. */
export function* thingsOf(source: ProviderSyncSource): Generator<number> {
  for (const favorite of source.favorites) yield favoriteThing(favorite);
  for (const entry of source.recentlyWatched) yield watchedThing(entry);
  const { favoriteOrder } = source.libraryCustomization;
  for (const libraryKey of favoriteOrder ?? []) yield orderedThing(libraryKey);
  if (favoriteOrder) {
    yield ORDER_THING;
    yield favoriteOrderThing(favoriteOrder);
  }
  yield* settingThings(settingsOf(source), []);
}
