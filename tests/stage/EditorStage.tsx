import { useState, useSyncExternalStore } from 'react';
import { ThemeProvider } from '../../src/core/theme/ThemeProvider';
import type { IPTVLibraryEditorValue } from '../../src/state/contexts/contextValues';
import { IPTVLibraryEditorContext } from '../../src/state/contexts/iptvContexts';
import { NavigationStack, type NavigationStackProps } from '../../src/ui/ui';
import type { LibraryToEdit } from './LibraryToEdit';

interface EditorStageProps {
  library: LibraryToEdit;
  routes: NavigationStackProps['routes'];
}

/** For tests: routes over a library whose order can be changed. */
export function EditorStage({ library, routes }: EditorStageProps) {
  const [subscribe] = useState(() => (listener: () => void) => {
    library.onChange = listener;
    return () => {};
  });
  const revision = useSyncExternalStore(subscribe, () => library.revision);
  const { readPage, moveBefore } = library;
  const value = { revision, readPage, moveBefore } as Partial<IPTVLibraryEditorValue>;
  return (
    <ThemeProvider>
      <IPTVLibraryEditorContext value={value as IPTVLibraryEditorValue}>
        <NavigationStack routes={routes} />
      </IPTVLibraryEditorContext>
    </ThemeProvider>
  );
}
