import { AsyncStorage } from '../core/storage/asyncStorage';
import { createWeatherClient } from './createWeatherClient';

/** The app's one client: badges that show the same place share its requests. */
export const { fetchCurrentWeather, searchWeatherLocations } = createWeatherClient({ storage: AsyncStorage });
