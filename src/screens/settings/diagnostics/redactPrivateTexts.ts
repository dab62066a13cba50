import { sanitizeUrl } from '../../../core/logging/redaction';

export const REDACTED = 'redacted';

const LOGIN = /(?:^|[?&\s])(?:token|password|passwd|pass|secret|authorization|bearer|username|user)=/i;

/** Whether a text names a server or holds a login, also where the log would only hide a part of it. */
export const isPrivateText = (text: string): boolean =>
  text.includes('://') || LOGIN.test(text) || sanitizeUrl(text) !== text;

/** A copy in which no text is private, however deep it lies. */
export function redactPrivateTexts<Value>(value: Value): Value {
  return JSON.parse(JSON.stringify(value), (_name, part) =>
    typeof part === 'string' && isPrivateText(part) ? REDACTED : part,
  );
}
