import { sanitizeError } from './redaction';

type Log = (...values: unknown[]) => void;

const silent: Log = () => {};

/** The one door to the console. Provider addresses carry passwords: every value is redacted before it is printed. */
export const logger = {
  log: silent,
  info: silent,
  debug: silent,
  warn: ((...values) => console.warn(...values.map(sanitizeError))) as Log,
  error: ((...values) => console.error(...values.map(sanitizeError))) as Log,
};
