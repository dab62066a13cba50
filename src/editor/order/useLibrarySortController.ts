import { useEffect, useState, useSyncExternalStore } from 'react';
import type { LibraryEditorScope } from '../../library/editor/libraryEditorTypes';
import { useIPTVLibraryEditor } from '../../state';
import { LibrarySortController } from './LibrarySortController';

/** The controller of the scope that the screen was opened with; it lives as long as the screen. */
export function useLibrarySortController(scope: LibraryEditorScope, initialKey: string | null) {
  const { revision, readPage, moveBefore } = useIPTVLibraryEditor();
  const [controller] = useState(
    () => new LibrarySortController(scope, initialKey, revision, { readPage, moveBefore }),
  );
  useEffect(() => {
    controller.start();
    return () => controller.end();
  }, [controller]);
  useEffect(() => controller.follow(revision), [controller, revision]);
  const state = useSyncExternalStore(controller.published.subscribe, controller.published.get);
  return { controller, state };
}
