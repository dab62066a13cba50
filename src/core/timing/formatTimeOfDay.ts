import { deviceFacts } from '../../native/deviceFacts';

const format = new Intl.DateTimeFormat(deviceFacts.locales()[0]?.languageTag, {
  hour: '2-digit',
  minute: '2-digit',
});

/** In the device's own way of writing it. */
export const formatTimeOfDay = (time: number): string => format.format(time);
