/** Names one tile of a browse screen. Only ever compared whole, so its parts need no escaping. */
export type TvFocusKey = string;

interface Titled {
  id: string;
  name: string;
  group?: string;
}

export const getMovieFocusKey = ({
  group,
  id,
  streamUrl,
  name,
}: Titled & { streamUrl: string }): TvFocusKey => `${group || 'Unknown'}::${id}::${streamUrl}::${name}`;

export const getSeriesFocusKey = ({ group, id, name }: Titled): TvFocusKey =>
  `${group || 'Unknown'}::${id}::${name}`;

export const getFavoriteFocusKey = (favorite: { libraryKey: string }): TvFocusKey => favorite.libraryKey;
export const getRecentFocusKey = (entry: { libraryKey: string }): TvFocusKey => entry.libraryKey;
