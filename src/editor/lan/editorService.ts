import type {
  LibraryEditorFavoriteRequest,
  LibraryEditorMoveRequest,
  LibraryEditorRow,
  LibraryEditorScope,
} from '../../library/editor/libraryEditorTypes';
import { isLibrarySection } from '../../library/keys/librarySection';
import type { IPTVLibraryEditorValue } from '../../state/contexts/contextValues';
import { expectSound, refuse } from './EditorServiceError';
import { type EditorPageQuery, isRecord, validId, validInteger, validKey } from './editorValues';
import { LAN_EDITOR_LIMITS } from './lanEditorLimits';

/** The library as the screens order it. */
export type ServedLibrary = IPTVLibraryEditorValue;

export interface EditorWriteResult {
  status: 'applied' | 'unchanged';
  revision: number;
}

const MOST_PROVIDERS = 1_000;

const cut = (title: string) => title.slice(0, LAN_EDITOR_LIMITS.titleLength);

export function editorRevision({ revision }: ServedLibrary): number {
  expectSound(validInteger(revision));
  return revision;
}

export async function readEditorProviders(editor: ServedLibrary) {
  const revision = editorRevision(editor);
  const listed: unknown = await editor.listProviders();
  expectSound(Array.isArray(listed) && listed.length <= MOST_PROVIDERS);
  const providers = listed.map((provider: unknown) => {
    expectSound(isRecord(provider) && validId(provider.id) && typeof provider.name === 'string');
    return { id: provider.id, title: cut(provider.name) };
  });
  return { revision, providers };
}

/** What a browser may know of a row; the adult mark is not among it. */
function toEditorRow(row: unknown, scope: LibraryEditorScope) {
  expectSound(isRecord(row) && validKey(row.key, scope) && typeof row.title === 'string');
  const { key, title, mediaType, count, isFavorite } = row;
  const served: Pick<LibraryEditorRow, 'key' | 'title' | 'mediaType' | 'count' | 'isFavorite'> = {
    key,
    title: cut(title),
  };
  if (mediaType !== undefined) {
    expectSound(isLibrarySection(mediaType));
    served.mediaType = mediaType;
  }
  if (count !== undefined) {
    expectSound(validInteger(count));
    served.count = count;
  }
  if (isFavorite !== undefined && scope.kind !== 'categories') {
    expectSound(typeof isFavorite === 'boolean');
    served.isFavorite = isFavorite;
  }
  return served;
}

export async function readEditorPage(editor: ServedLibrary, { scope, offset, limit }: EditorPageQuery) {
  const page: unknown = await editor.readPage(scope, offset, limit);
  expectSound(isRecord(page) && Array.isArray(page.rows));
  const { revision, total, rows } = page;
  expectSound(validInteger(revision) && validInteger(total));
  const nextOffset = rows.length > limit ? offset + limit : page.nextOffset;
  const isSound =
    nextOffset === null || (validInteger(nextOffset) && nextOffset > offset && nextOffset <= total);
  expectSound(isSound);
  return { revision, rows: rows.slice(0, limit).map((row) => toEditorRow(row, scope)), total, nextOffset };
}

export function editorWriteResult(result: unknown): EditorWriteResult {
  expectSound(isRecord(result) && validInteger(result.revision));
  const { status, revision } = result;
  if (status === 'applied' || status === 'unchanged') return { status, revision };
  return refuse(status === 'conflict' || status === 'invalid' ? status : 'unavailable');
}

function assertExpected(editor: ServedLibrary, { expectedRevision }: { expectedRevision: number }): void {
  if (expectedRevision !== editorRevision(editor)) refuse('conflict');
}

export async function moveEditorBefore(editor: ServedLibrary, move: LibraryEditorMoveRequest) {
  assertExpected(editor, move);
  return editorWriteResult(await editor.moveBefore(move));
}

export async function setEditorFavorite(editor: ServedLibrary, change: LibraryEditorFavoriteRequest) {
  assertExpected(editor, change);
  return editorWriteResult(await editor.setFavorite(change));
}
