import { useEffect, useEffectEvent, useState } from 'react';
import type { HomeTabId } from '../core/routeParams';
import type { LibraryEditorScope } from '../library/editor/libraryEditorTypes';
import { useIPTVLibraryEditor } from '../state';
import { useIsFocused, useNavigation, useRoute } from '../ui/ui';
import { type FoundLibraryRow, findLibraryRow } from './editorPages';

/** What the order screen asks of the tab that it returns to: the action menu of one of its rows. */
export interface LibraryActionIntent {
  id: string;
  scope: LibraryEditorScope;
  key: string;
  /** The row is only looked for while the library is as it was. */
  revision: number;
  tab: HomeTabId;
}

export interface LibraryActionReturn<Target> {
  /** The tab that this surface is. */
  tab: HomeTabId;
  /** The surface is shown and may act. */
  active: boolean;
  ready: boolean;
  resolve(
    key: string,
    intent: LibraryActionIntent,
    row: FoundLibraryRow,
  ): Target | null | undefined | Promise<Target | null | undefined>;
  open(target: Target, intent: LibraryActionIntent): unknown;
}

/** Opens the action menu that somebody asked for on the order screen. Each request is taken up once. */
export function useLibraryActionReturn<Target>(surface: LibraryActionReturn<Target>): void {
  const { tab, active, ready } = surface;
  const navigation = useNavigation();
  const isFocused = useIsFocused();
  const { readPage, revision } = useIPTVLibraryEditor();
  const intent = useRoute().params?.libraryActionIntent as LibraryActionIntent | undefined;
  const [requests] = useState(() => ({ taken: new Set<string>(), latest: 0 }));
  const isReady = active && ready && isFocused;

  const isWanted = useEffectEvent(
    (asked: LibraryActionIntent) =>
      isReady && revision === asked.revision && (!intent || intent.id === asked.id),
  );
  const openMenu = useEffectEvent(async (asked: LibraryActionIntent, isCurrent: () => boolean) => {
    const row = await findLibraryRow(readPage, asked.scope, asked.key, asked.revision, isCurrent);
    const target = row && isCurrent() ? await surface.resolve(row.key, asked, row) : null;
    if (target && isCurrent()) await surface.open(target, asked);
  });

  useEffect(() => {
    if (!isReady) {
      // Whoever comes back later did not ask for a menu that was still being looked for.
      requests.latest += 1;
    } else if (intent?.tab === tab && !requests.taken.has(intent.id)) {
      requests.taken.add(intent.id);
      requests.latest += 1;
      const request = requests.latest;
      navigation.setParams({ libraryActionIntent: undefined });
      // The library may have changed under the search: then there is nothing to open, and nothing to tell.
      openMenu(intent, () => request === requests.latest && isWanted(intent)).catch(() => {});
    }
  }, [isReady, intent, tab, navigation, requests]);
  useEffect(
    () => () => {
      requests.taken.clear();
      requests.latest += 1;
    },
    [requests],
  );
}
