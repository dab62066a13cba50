import { sanitizeUrl } from '../../../core/logging/redaction';

export const REDACTED = 'redacted';

const PRIVATE = [
  /:\/\/|@/,
  /(?:^|[?&\s])(?:token|password|passwd|pass|secret|authorization|bearer|username|user)(?:=|:\s)/i,
  // Servers, by number and by name.
  /\b\d{1,3}(?:\.\d{1,3}){3}\b/,
  /[\w-]\.[a-z]{2,}\b/i,
  // Portals know people by the address of their device.
  /(?:[\da-f]{2}[:-]){5}[\da-f]{2}/i,
];

/** Whether a text names a server or holds a login, also where the log would only hide a part of it. */
export const isPrivateText = (text: string): boolean =>
  PRIVATE.some((pattern) => pattern.test(text)) || sanitizeUrl(text) !== text;

/** A copy in which no text is private, however deep it lies. */
export function redactPrivateTexts<Value>(value: Value): Value {
  return JSON.parse(JSON.stringify(value), (_name, part) =>
    typeof part === 'string' && isPrivateText(part) ? REDACTED : part,
  );
}
