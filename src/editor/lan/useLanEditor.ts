/*
 * Keeps one controller for as long as the calling component is mounted, tells it about the focus
 * of the screen and the ids of the profiles, and returns its published state together with the
 * controller.
 */
import { useEffect, useState, useSyncExternalStore } from 'react';
import { useIPTVLibraryEditor, useIPTVProfiles } from '../../state';
import { useNewest } from '../../tv/useNewest';
import { useIsFocused } from '../../ui/ui';
import { LanEditorController } from './LanEditorController';

/** The way in for a browser at home; it closes whenever the screen is not looked at. */
export function useLanEditor() {
  const library = useNewest(useIPTVLibraryEditor());
  const { profiles } = useIPTVProfiles();
  const isFocused = useIsFocused();
  // Built once: the callback reads the ref when it is called, so a newer library needs no new
  // controller.
  const [controller] = useState(() => new LanEditorController(() => library.current));
  useEffect(() => controller.mount(), [controller]);
  useEffect(() => controller.followScreen(isFocused), [controller, isFocused]);
  useEffect(() => controller.followProfiles(profiles.map(({ id }) => id)), [controller, profiles]);
  const state = useSyncExternalStore(controller.published.subscribe, controller.published.get);
  return { ...state, controller };
}
