import { type Ref, useEffect, useImperativeHandle, useMemo, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import type { TvContentSurfaceHandle } from '../../tv/focus/TvContentSurfaceHandle';
import { useTVFocusableRefMap } from '../../tv/focus/useTVFocusableRefMap';
import { useTvFocusNodeRefs } from '../../tv/tiles/useTvFocusNodeRefs';
import { type FocusChangeEvent, useIsFocused, useRemoteEvents } from '../../ui/ui';
import { categoryKey, ENTRY_OPTION_KEY, rowKey, SettingsFocus } from './SettingsFocus';
import type { SettingsFrame, SettingsSubMenu } from './SettingsFrame';
import { SETTINGS_CATEGORIES, SETTINGS_CATEGORY_ORDER, type SettingsCategoryId } from './settingsCategories';

/** What others lead to with a direction key. */
const LINKED_KEYS = [
  ENTRY_OPTION_KEY,
  ...SETTINGS_CATEGORY_ORDER.map(categoryKey),
  ...SETTINGS_CATEGORY_ORDER.map((category) => rowKey(SETTINGS_CATEGORIES[category].firstRow)),
];

/** Which category and which list of choices is open, and where the remote's focus goes with them. */
export function useSettingsFocusController(ref: Ref<TvContentSurfaceHandle> | undefined) {
  const [activeCategory, setActiveCategory] = useState<SettingsCategoryId>('playlists');
  const [activeSubMenu, setActiveSubMenu] = useState<SettingsSubMenu | null>(null);
  const { nodeByKey, refCallbacks } = useTvFocusNodeRefs(LINKED_KEYS, isTV);
  const { refs, getRefCallback } = useTVFocusableRefMap(refCallbacks);
  const [focus] = useState(() => new SettingsFocus(refs));
  const isOnTop = useIsFocused();

  useEffect(() => {
    if (isTV && isOnTop) focus.settle();
  });

  const activateCategoryAndFocusContent = (category: SettingsCategoryId) => {
    focus.category = category;
    focus.wantFirstRow();
    if (category === activeCategory) focus.settle();
    else setActiveCategory(category);
  };
  useRemoteEvents(({ eventType, eventKeyAction }) => {
    const category = focus.heldCategory;
    if (eventType !== 'right' || eventKeyAction === 1 || activeSubMenu || !category) return;
    if (category !== activeCategory) activateCategoryAndFocusContent(category);
  });

  const frame = useMemo<SettingsFrame>(
    () => ({
      getRefCallback,
      openSubMenu(subMenu) {
        focus.want(ENTRY_OPTION_KEY);
        setActiveSubMenu(subMenu as SettingsSubMenu);
      },
    }),
    [focus, getRefCallback],
  );
  const closeActiveSubMenuAndRestoreFocus = () => {
    focus.want(focus.row);
    setActiveSubMenu(null);
  };

  useImperativeHandle(ref, () => {
    const focusPrimaryContent = () => {
      if (isTV) focus.focusPrimary();
      return true;
    };
    return {
      isDataReady: () => true,
      focusPrimaryContent,
      restoreReturnTarget: focusPrimaryContent,
      isModalOpen: () => activeSubMenu !== null,
      closeTransientUi() {
        if (activeSubMenu) closeActiveSubMenuAndRestoreFocus();
        return activeSubMenu !== null;
      },
      handleBack: () => false,
    };
  });

  return {
    activeCategory,
    activeSubMenu,
    nodeByKey,
    frame,
    activateCategoryAndFocusContent,
    closeActiveSubMenuAndRestoreFocus,
    restoreSettingRowFocus: () => focus.focusPrimary(),
    handleSubMenuSelection(value: unknown) {
      activeSubMenu?.onSelect(value);
      closeActiveSubMenuAndRestoreFocus();
    },
    /** For the view around everything that the remote reaches. */
    onFocusCapture: ({ target }: FocusChangeEvent) => focus.notice(target),
    onFocusLeave: () => focus.leave(),
  };
}
