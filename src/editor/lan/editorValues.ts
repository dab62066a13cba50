import { buildLibraryCategoryKey } from '../../library/customization/categoryKeys';
import type {
  LibraryEditorFavoriteRequest,
  LibraryEditorMoveRequest,
  LibraryEditorScope,
} from '../../library/editor/libraryEditorTypes';
import { isLibrarySection, kindOfSection } from '../../library/keys/librarySection';
import { buildLibraryKey, parseLibraryKey } from '../../library/keys/sourceLibraryKey';
import type { LibraryKey, LibrarySection } from '../../library/libraryTypes';
import { demand } from './EditorServiceError';
import { LAN_EDITOR_LIMITS } from './lanEditorLimits';

type JsonRecord = Record<string, unknown>;

export interface EditorPageQuery {
  scope: LibraryEditorScope;
  offset: number;
  limit: number;
}

export const isRecord = (value: unknown): value is JsonRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export function exactKeys(record: JsonRecord, names: readonly string[]): boolean {
  return Object.keys(record).length === names.length && names.every((name) => Object.hasOwn(record, name));
}

export const validInteger = (value: unknown): value is number =>
  Number.isSafeInteger(value) && (value as number) >= 0;

/** Half a surrogate pair could not be encoded. All else may be in the name of a playlist's group, which is its id. */
const NOT_IN_IDS = /[\ud800-\udbff](?![\udc00-\udfff])|(?<![\ud800-\udbff])[\udc00-\udfff]/;

export const validId = (value: unknown): value is string =>
  typeof value === 'string' &&
  value !== '' &&
  value.length <= LAN_EDITOR_LIMITS.idLength &&
  !NOT_IN_IDS.test(value);

function isCategoryOf(key: string, providerId: string, section: LibrarySection): boolean {
  const prefix = buildLibraryCategoryKey(providerId, section, '');
  return key.startsWith(prefix) && key.length > prefix.length;
}

/** Only the one canonical form of a key names a row. */
export function validKey(key: unknown, scope: LibraryEditorScope): key is string {
  if (!validId(key)) return false;
  if (scope.kind === 'categories') return isCategoryOf(key, scope.providerId, scope.section);
  const parts = parseLibraryKey(key);
  if (!parts || parts.kind === 'season' || parts.kind === 'episode' || buildLibraryKey(parts) !== key) {
    return false;
  }
  return (
    scope.kind === 'favorites' ||
    (parts.sourceId === scope.providerId && parts.kind === kindOfSection(scope.section))
  );
}

export function parseEditorScope(value: unknown): LibraryEditorScope {
  demand(isRecord(value));
  const { kind, providerId, section, categoryKey } = value;
  if (kind === 'favorites') {
    demand(exactKeys(value, ['kind']));
    return { kind };
  }
  demand(kind === 'categories' || kind === 'items');
  demand(validId(providerId) && isLibrarySection(section));
  if (kind === 'categories') {
    demand(exactKeys(value, ['kind', 'providerId', 'section']));
    return { kind, providerId, section };
  }
  demand(exactKeys(value, ['kind', 'providerId', 'section', 'categoryKey']));
  demand(validId(categoryKey) && isCategoryOf(categoryKey, providerId, section));
  return { kind, providerId, section, categoryKey };
}

export function parseEditorMove(value: unknown): LibraryEditorMoveRequest {
  demand(isRecord(value) && exactKeys(value, ['scope', 'targetKey', 'beforeKey', 'expectedRevision']));
  const scope = parseEditorScope(value.scope);
  const { targetKey, beforeKey, expectedRevision } = value;
  demand(validInteger(expectedRevision) && validKey(targetKey, scope));
  demand(beforeKey === null || validKey(beforeKey, scope));
  return { scope, targetKey, beforeKey, expectedRevision };
}

export function parseEditorFavorite(value: unknown): LibraryEditorFavoriteRequest {
  demand(isRecord(value) && exactKeys(value, ['scope', 'targetKey', 'favorite', 'expectedRevision']));
  const scope = parseEditorScope(value.scope);
  const { targetKey, favorite, expectedRevision } = value;
  demand(scope.kind !== 'categories' && validInteger(expectedRevision) && validKey(targetKey, scope));
  demand(typeof favorite === 'boolean');
  return { scope, targetKey: targetKey as LibraryKey, favorite, expectedRevision };
}

const SCOPE_PARAMETERS = ['kind', 'providerId', 'section', 'categoryKey'];

function parseCount(text: string | undefined, absent: number): number {
  if (text === undefined) return absent;
  demand(/^(0|[1-9][0-9]*)$/.test(text));
  const count = Number(text);
  demand(validInteger(count));
  return count;
}

/** Takes the decoded names and values in their order. */
export function parseEditorPageQuery(parameters: Iterable<[string, string]>): EditorPageQuery {
  const values = new Map<string, string>();
  for (const [name, value] of parameters) {
    demand(!values.has(name) && [...SCOPE_PARAMETERS, 'offset', 'limit'].includes(name));
    values.set(name, value);
  }
  const offset = parseCount(values.get('offset'), 0);
  const limit = parseCount(values.get('limit'), LAN_EDITOR_LIMITS.pageSize);
  demand(limit >= 1 && limit <= LAN_EDITOR_LIMITS.pageSize && validInteger(offset + limit));
  const scope = Object.fromEntries([...values].filter(([name]) => SCOPE_PARAMETERS.includes(name)));
  return { scope: parseEditorScope(scope), offset, limit };
}
