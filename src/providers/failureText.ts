import { sanitizeError } from '../core/logging/redaction';

/** The message of an error as it may be kept and shown; addresses in it hold logins. */
export function failureText(error: unknown, fallback: string): string {
  const redacted = sanitizeError(error);
  return redacted instanceof Error ? redacted.message : fallback;
}
