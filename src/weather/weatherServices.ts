import { deviceFacts } from '../native/deviceFacts';

/** The weather service's terms ask for a way to reach the maker; requests without one are blocked. */
export const WEATHER_USER_AGENT = 'RedizevOdeziz/1.0 (+https://velmora.example)';

export const WEATHER_CACHE_KEY = 'vl.v1.weather.forecast-cache';
export const WEATHER_ATTRIBUTION = 'Forecast from MET Norway · CC BY 4.0';
export const WEATHER_LICENSE_URL = 'https://creativecommons.org/licenses/by/4.0/';
export const LOCATION_LICENSE_URL = 'https://www.openstreetmap.org/copyright';

/** As people find the services themselves, for the credits. */
export const WEATHER_SITE = 'https://www.met.no';
export const LOCATION_SITE = 'https://photon.komoot.io';

export interface WeatherServices {
  /** Origin of the forecasts. */
  forecast: string;
  /** Origin of the place search. */
  places: string;
}

export const weatherServices: WeatherServices = {
  forecast: 'https://api.met.no',
  places: 'https://photon.komoot.io',
  ...deviceFacts.weatherServices,
};
