/*
 * Turns a watched entry into its line of text and the percentage seen. The age is formatted apart,
 * so the description takes it as finished text.
 */
import { kindOfEntry } from '../../browse/watchedEntryTexts';
import type { TranslationKey } from '../../core/i18n/resources';
import type { ShownWatchedItem } from '../../library/collectionTypes';

type Entry = ShownWatchedItem;

const MINUTE_MS = 60_000;

/** "5 minutes ago", in the language of the app. */
export function formatTimeAgo(time: number, now: number, language: string): string {
  // A time in the future gives negative minutes: five minutes ahead is -5, which stays in the
  // minute branch and reads as "in 5 minutes".
  const minutes = Math.floor((now - time) / MINUTE_MS);
  const hours = Math.floor(minutes / 60);
  const format = new Intl.RelativeTimeFormat(language, { numeric: 'auto' });
  if (minutes < 60) return format.format(-minutes, 'minute');
  return hours < 24 ? format.format(-hours, 'hour') : format.format(-Math.floor(hours / 24), 'day');
}

export function describeEntry(entry: Entry, timeAgo: string, t: (key: TranslationKey) => string): string {
  const { type, seasonNumber, episodeNumber } = entry;
  // A missing or zero number makes this falsy, and the filter below then drops it along with its
  // dash.
  const episode = type === 'series' && seasonNumber && episodeNumber && `S${seasonNumber} E${episodeNumber}`;
  return [episode, t(kindOfEntry(entry)), timeAgo].filter(Boolean).join(' - ');
}

/** How much of it has been seen, in percent. */
export const progressOfEntry = ({ position = 0, duration = 0 }: Entry): number | undefined =>
  position && duration > 0 ? (position / duration) * 100 : undefined;
