/*
 * Handles the two ways off the sort screen: going back, and opening the actions of a row on the
 * home screen. Both run into the same hold while a row is held, and a shared flag tells whether
 * leaving goes on after the row is put back.
 */
import { useRef } from 'react';
import type { LibraryActionIntent } from '../../browse/useLibraryActionReturn';
import type { HomeRouteParams, HomeTabId } from '../../core/routeParams';
import type { LibraryEditorScope } from '../../library/editor/libraryEditorTypes';
import { clock } from '../../native/clock';
import { useIPTVLibraryEditor } from '../../state';
import { useNavigation, useRemovalHold } from '../../ui/ui';

const TAB_OF_SECTION: Record<string, HomeTabId> = { live: 'channels', vod: 'movies', series: 'series' };

/**
 * A section without an entry falls to the series tab.
 */
const tabOf = (scope: LibraryEditorScope): HomeTabId =>
  scope.kind === 'favorites' ? 'favorites' : (TAB_OF_SECTION[scope.section] ?? 'series');

/** Back puts a held row back and stays; the actions of a row are shown by the tab that lists it. */
export function useWaysOut(scope: LibraryEditorScope, isHolding: boolean, putBack: () => void) {
  const navigation = useNavigation();
  const { revision } = useIPTVLibraryEditor();
  // A ref, as the hold's callback must see the new value at once, without a render between.
  const leavesAnyway = useRef(false);
  useRemovalHold(isHolding, (refused) => {
    putBack();
    if (leavesAnyway.current) navigation.dispatch(refused);
  });
  return {
    goBack: () => navigation.goBack(),
    openActions(key: string) {
      const tab = tabOf(scope);
      const libraryActionIntent: LibraryActionIntent = {
        id: `${clock.now()}:${key}`,
        scope,
        key,
        revision,
        tab,
      };
      const params: HomeRouteParams = { returnTab: tab, libraryActionIntent };
      // Must be set before the navigation below: if that is refused because of a held row, the
      // callback puts the row back and sends the refused action again.
      leavesAnyway.current = true;
      navigation.popTo('Home', params);
    },
  };
}
