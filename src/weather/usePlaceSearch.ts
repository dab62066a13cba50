/*
 * Holds the text, the results and the message of a place search for a screen. A search moves the
 * state from idle to searching to its outcome, and typing returns it to idle at once. The
 * controller in the ref ties these together.
 */
import { useEffect, useRef, useState } from 'react';
import type { WeatherLocation } from '../core/settings/weatherPreferences';
import { keyboard } from '../ui/ui';
import { searchWeatherLocations } from './weatherClient';

interface PlaceSearchState {
  isSearching: boolean;
  places: readonly WeatherLocation[];
  message: 'weather.noResults' | 'weather.searchFailed' | null;
}

const IDLE: PlaceSearchState = { isSearching: false, places: [], message: null };
const SHORTEST_QUERY = 3;

/** One search at a time: typing, a new search and leaving the screen each end the one that runs. */
export function usePlaceSearch() {
  const [query, setQuery] = useState('');
  const [state, setState] = useState(IDLE);
  const running = useRef<AbortController>(null);
  // Reads the ref when the screen goes, so it ends the latest search and not the one at mounting.
  useEffect(() => () => running.current?.abort(), []);

  const canSearch = !state.isSearching && query.trim().length >= SHORTEST_QUERY;
  async function search(): Promise<void> {
    if (!canSearch) return;
    keyboard.hide();
    const request = new AbortController();
    running.current = request;
    setState({ ...IDLE, isSearching: true });
    const found = await searchWeatherLocations(query.trim(), { enabled: true, signal: request.signal }).then(
      (places): PlaceSearchState => ({
        ...IDLE,
        places,
        message: places.length ? null : 'weather.noResults',
      }),
      (): PlaceSearchState => ({ ...IDLE, message: 'weather.searchFailed' }),
    );
    // An aborted search also ends in the failure branch, and must not overwrite the state that
    // typing has reset.
    if (!request.signal.aborted) setState(found);
  }
  function type(text: string): void {
    running.current?.abort();
    setState(IDLE);
    setQuery(text);
  }
  return { ...state, query, canSearch, search, type };
}
