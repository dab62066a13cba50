/** The tabs of the home screen; "epg" is one on phones only. */
export type HomeTabId =
  'home' | 'channels' | 'epg' | 'movies' | 'series' | 'favorites' | 'recent' | 'search' | 'settings';

/** Where the home screen puts people who come back to it. */
export interface HomeReturnParams {
  returnTab?: HomeTabId;
  focusChannelId?: string;
  returnGroupId?: string | null;
  /** The tile, row or result that was pressed. */
  returnContentKey?: string;
}

export interface HomeRouteParams extends HomeReturnParams {
  /** A `LibraryActionIntent` of the library order screen, for the tab that it names. */
  libraryActionIntent?: unknown;
}

export interface PlayerRouteParams extends HomeReturnParams {
  title?: string;
  returnScreen?: 'Home';
}

export type DetailsReturn = Pick<HomeReturnParams, 'returnTab' | 'returnGroupId' | 'returnContentKey'>;

export interface MediaInfoRouteParams extends DetailsReturn {
  id: string;
  type: 'vod' | 'series';
  title?: string;
  cover?: string;
  streamUrl?: string;
  providerId?: string;
}
