/** What the parts of the kit are filled with: long and short texts, missing and broken pictures. */
const poster = (id: number, name: string) => `/poster/${id}/${encodeURIComponent(name)}`;
const logo = (id: number, name: string) => `/logo/${id}/${encodeURIComponent(name)}`;

const FILM_NAMES = [
  'Night over the harbour',
  'Paper planes',
  'The cartographer who never left her street',
  'Salt',
  'Seven winters',
  'A lighthouse of our own',
  'Low tide',
  'The last ferry',
  'Copper',
  'Letters to the north',
  'Half past summer',
  'The glass orchard',
];

export interface Film {
  id: string;
  name: string;
  meta: string;
  cover?: string;
}

export const films: readonly Film[] = Array.from({ length: 48 }, (_, index) => {
  const name = FILM_NAMES[index % FILM_NAMES.length] as string;
  const covers = [undefined, '/missing.png', poster(index, name)];
  return {
    id: `film ${index}`,
    name,
    meta: `${1994 + ((index * 7) % 31)} · ${84 + ((index * 13) % 60)} min`,
    cover: covers[index === 5 ? 0 : index === 7 ? 1 : 2],
  };
});

const CHANNEL_NAMES = [
  'Nordlicht HD',
  'City One',
  'Arena Sport International 4K',
  'Kino+',
  'Klar',
  'Meridian News',
];

export interface Channel {
  id: string;
  name: string;
  logo?: string;
  now: string;
  next: string;
  progress?: number;
}

export const channels: readonly Channel[] = Array.from({ length: 18 }, (_, index) => {
  const name = CHANNEL_NAMES[index % CHANNEL_NAMES.length] as string;
  return {
    id: `channel ${index}`,
    name,
    logo: index === 1 ? undefined : index === 4 ? '/missing.png' : logo(index, name),
    now:
      ['Evening news', 'The long way home: a journey along the coast, part two', 'Live: quarter final'][
        index % 3
      ] ?? '',
    next: ['20:15 Weather', '20:15 Salt', '21:45 After the match with guests in the studio'][index % 3] ?? '',
    progress: index === 4 ? undefined : (index * 23) % 110,
  };
});

export const categories = [
  'All channels',
  'News',
  'Documentaries and natural history from around the world',
  'Sport',
  'Cinema',
  'Children',
  'Music',
  'Late night',
  'Regional',
  'Culture',
  'Travel',
  'Cooking',
  'Science',
  'Series',
  'Radio',
  'Other',
].map((title, index) => ({ title, count: (index * 137 + 12) % 1400, isAdult: title === 'Late night' }));

export const PLOT =
  'A cartographer has drawn every coast of the world without ever leaving her street. When the last ferry of the season brings a stranger with a map that she does not know, she packs a bag for the first time in forty years and finds that the harbour is further away than she had always drawn it.';
