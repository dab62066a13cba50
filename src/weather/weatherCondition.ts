export type WeatherCondition = 'thunder' | 'snow' | 'rain' | 'clear' | 'cloudy' | 'fog' | 'unknown';

/** The first that matches counts: "heavyrainandthunder" is a thunderstorm, "partlycloudy_day" is cloudy. */
const RULES: readonly (readonly [RegExp, WeatherCondition])[] = [
  [/thunder/, 'thunder'],
  [/snow|sleet/, 'snow'],
  [/rain/, 'rain'],
  [/^(clearsky|fair)/, 'clear'],
  [/cloudy/, 'cloudy'],
  [/fog/, 'fog'],
];

/** The kind of weather that a symbol code of the service stands for. */
export const weatherCondition = (code: string): WeatherCondition =>
  RULES.find(([pattern]) => pattern.test(code))?.[1] ?? 'unknown';
