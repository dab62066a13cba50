export type JsonObject = Record<string, unknown>;

/** A JSON object, not a list. Read members by fixed names only: a key from outside may be "__proto__". */
export function isJsonObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
