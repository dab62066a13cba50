import { RELEASE } from '../../release.mjs';
import { deviceFacts } from '../native/deviceFacts';

/**
 * Both services want to know whom to turn to, and ban for good whoever names a website that does not exist. An app that
 * nobody has published has none.
 */
export const weatherUserAgent = (website: string | null) =>
  `RedizevOdeziz/1.0 (${website ? `+${website}` : 'private installation, no website'})`;

export const WEATHER_USER_AGENT = weatherUserAgent(RELEASE.website);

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
