const STEPS_A_DEGREE = 10_000;

/** The weather service refuses more than four decimals, and rounding could leave the area that was allowed. */
export const truncateCoordinate = (degrees: number): number =>
  Math.trunc(degrees * STEPS_A_DEGREE) / STEPS_A_DEGREE;

export const coordinateText = (degrees: number): string => truncateCoordinate(degrees).toFixed(4);

/** "52.5200,13.4049" */
export const placeKey = (latitude: number, longitude: number): string =>
  `${coordinateText(latitude)},${coordinateText(longitude)}`;

export const isPlaceKey = (value: unknown): value is string =>
  typeof value === 'string' && /^-?\d+\.\d{4},-?\d+\.\d{4}$/.test(value);
