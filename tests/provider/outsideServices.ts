const SYMBOLS = ['clearsky_day', 'partlycloudy_day', 'cloudy', 'rain', 'lightrain', 'snow'];

const PLACES = [
  { name: 'Hamburg', countrycode: 'DE', country: 'Germany', state: 'Hamburg', at: [9.9937, 53.5511] },
  {
    name: 'Harrogate',
    countrycode: 'GB',
    country: 'United Kingdom',
    state: 'England',
    at: [-1.5391, 53.9921],
  },
  { name: 'Ηράκλειο', countrycode: 'GR', country: 'Greece', state: 'Crete', at: [25.1442, 35.3387] },
  {
    name: 'Αθήνα',
    countrycode: 'GR',
    country: 'Ελλάς',
    state: 'Αττική',
    at: [23.7348, 37.9756],
    inEnglish: { name: 'Athens', country: 'Greece', state: 'Attica' },
  },
  { name: 'Honfleur', countrycode: 'FR', country: 'France', state: 'Normandy', at: [0.2333, 49.4189] },
];

/** A forecast in the form of the Norwegian weather service, hour by hour. */
export function forecast(nowMs: number): unknown {
  const hour = Math.floor(nowMs / 3_600_000);
  return {
    type: 'Feature',
    properties: {
      timeseries: Array.from({ length: 48 }, (_, index) => ({
        time: new Date((hour + index) * 3_600_000).toISOString().replace('.000', ''),
        data: {
          instant: { details: { air_temperature: Math.round(14 + 6 * Math.sin((hour + index) / 3.8)) } },
          next_1_hours: { summary: { symbol_code: SYMBOLS[(hour + index) % SYMBOLS.length] } },
        },
      })),
    },
  };
}

/**
 * Places whose name begins with the text, in the form of the geocoder. Whoever names no language that it knows is told what
 * people there call them.
 */
export function places(text: string, language = ''): unknown {
  const wanted = text.trim().toLowerCase();
  const isWanted = (name = '') => name.toLowerCase().startsWith(wanted);
  return {
    type: 'FeatureCollection',
    features: PLACES.filter(
      ({ name, inEnglish }) => wanted && (isWanted(name) || isWanted(inEnglish?.name)),
    ).map(({ at, inEnglish, ...properties }) => ({
      type: 'Feature',
      geometry: { type: 'Point', coordinates: at },
      properties: {
        ...properties,
        ...(language.startsWith('en') && inEnglish),
        type: 'city',
        osm_value: 'city',
      },
    })),
  };
}
