import { translationService } from '../core/i18n/translationService';
import { clock } from '../native/clock';
import { httpClient } from '../native/httpClient';
import { createForecastService } from './createForecastService';
import { createPlaceSearch } from './createPlaceSearch';
import { ForecastCache, type WeatherStorage } from './ForecastCache';
import type { WeatherFetch } from './requestJson';
import { type WeatherServices, weatherServices } from './weatherServices';

export interface WeatherClientOptions {
  /** Without it forecasts are forgotten with the process. */
  storage?: WeatherStorage;
  fetch?: WeatherFetch;
  services?: WeatherServices;
  now?(): number;
  /** From 0 to 1. */
  random?(): number;
  /** In which places are named. */
  language?(): string;
}

export type WeatherClient = ReturnType<typeof createWeatherClient>;

/** Talks to the two outside services. It has no timers: `refreshAfter` of a forecast says when to ask again. */
export function createWeatherClient({
  storage,
  fetch = httpClient.request,
  services = weatherServices,
  now = clock.now,
  random = Math.random,
  language = () => translationService.language,
}: WeatherClientOptions = {}) {
  const cache = new ForecastCache(storage, now);
  return {
    fetchCurrentWeather: createForecastService({ cache, fetch, origin: services.forecast, now, random }),
    searchWeatherLocations: createPlaceSearch({ fetch, origin: services.places, now, language }),
  };
}
