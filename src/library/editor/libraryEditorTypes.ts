import type { NewFavorite } from '../collections/favoriteOf';
import type { FavoriteItem } from '../collectionTypes';
import type { ScopedLibraryCategoryKey } from '../customization/customizationTypes';
import type { LibraryKey, LibrarySection } from '../libraryTypes';

export type LibraryEditorScope =
  | { kind: 'favorites' }
  | { kind: 'categories'; providerId: string; section: LibrarySection }
  | { kind: 'items'; providerId: string; section: LibrarySection; categoryKey: ScopedLibraryCategoryKey };

export interface LibraryEditorRow {
  /** A scoped category key for categories, a library key for items and favourites. */
  key: string;
  title: string;
  isAdult?: boolean;
  /** Categories only. */
  count?: number;
  /** Items and favourites only. */
  mediaType?: LibrarySection;
  isFavorite?: boolean;
}

export interface LibraryEditorPage {
  revision: number;
  total: number;
  rows: LibraryEditorRow[];
  nextOffset: number | null;
}

export interface LibraryEditorMoveRequest {
  scope: LibraryEditorScope;
  targetKey: string;
  /** `null` is the end. */
  beforeKey: string | null;
  expectedRevision: number;
}

export interface LibraryEditorFavoriteRequest {
  scope: LibraryEditorScope;
  targetKey: LibraryKey;
  favorite: boolean;
  expectedRevision: number;
}

export interface LibraryEditorMutationResult {
  status: 'applied' | 'unchanged' | 'conflict' | 'invalid';
  revision: number;
}

/** Throws when the caller no longer wants the change. Called after every read and right before the write. */
export type EditorGuard = () => void;

/** What the library editor asks of the owner of the favourites. */
export interface FavoriteEditor {
  getFavorites(): FavoriteItem[];
  readPage(offset?: number, limit?: number): Promise<LibraryEditorPage>;
  moveBeforeNow(request: LibraryEditorMoveRequest, guard?: EditorGuard): Promise<LibraryEditorMutationResult>;
  setFavoriteNow(
    request: LibraryEditorFavoriteRequest,
    favorite: NewFavorite,
    guard?: EditorGuard,
  ): Promise<LibraryEditorMutationResult>;
}
