/*
 * Shows an icon and a translated title in place of a tab's content, and answers the home screen's
 * requests for focus through the ref. Both requests go on to the scene's button, which leads back
 * to the sidebar.
 */
import { useImperativeHandle, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { HomeTabSurfaceProps } from '../browse/tabSurface';
import { isTV } from '../core/device/runtimePlatform';
import type { TranslationKey } from '../core/i18n/resources';
import { TvEmptyScene } from '../tv/kit';
import type { TvEmptySceneHandle } from '../tv/scenes/TvEmptyScene';
import type { MaterialIconName } from '../ui/ui';

export interface EmptyTabProps extends HomeTabSurfaceProps {
  icon: MaterialIconName;
  titleKey: TranslationKey;
}

/** A tab that has nothing to show yet, and the way back for a remote. */
export function EmptyTab({ ref, icon, titleKey, onReturnToSidebar }: EmptyTabProps) {
  const { t } = useTranslation();
  const scene = useRef<TvEmptySceneHandle>(null);
  // The handle reads the scene's ref only when it is called, so it can be built once and needs no
  // dependencies.
  useImperativeHandle(ref, () => {
    const focusPrimaryContent = () => {
      scene.current?.focusAction();
      return true;
    };
    // There is no earlier position to restore here, so returning means the same as entering.
    return { focusPrimaryContent, restoreReturnTarget: focusPrimaryContent };
  }, []);
  return (
    <TvEmptyScene
      ref={scene}
      actionLabel={isTV ? t('back') : undefined}
      icon={icon}
      onAction={onReturnToSidebar}
      title={t(titleKey)}
    />
  );
}
