import { isJsonObject, type JsonObject } from '../jsonObject';

/** The account facts of a player-API reply. */
export function getXtreamUserInfo(reply: unknown): JsonObject | null {
  return isJsonObject(reply) && isJsonObject(reply.user_info) ? reply.user_info : null;
}

export function isXtreamAuthDenied({ auth }: JsonObject): boolean {
  if (typeof auth === 'string') return ['0', 'false'].includes(auth.trim().toLowerCase());
  return auth === 0 || auth === false;
}

/** Such an account may sign in, and gets nothing else. */
export function hasXtreamAccountEnded({ status }: JsonObject): boolean {
  return ['Expired', 'Banned', 'Disabled'].includes(status as string);
}

/** Some servers give places in a list of theirs instead of names. */
const isNamed = (format: string) => /\D/.test(format);

export function getAllowedOutputFormats({ allowed_output_formats: formats }: JsonObject): string[] {
  if (!Array.isArray(formats)) return [];
  return formats
    .filter((format) => typeof format === 'string')
    .map((format) => format.trim())
    .filter(isNamed);
}
