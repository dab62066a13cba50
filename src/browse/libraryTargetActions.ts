import type { TranslationKey } from '../core/i18n/resources';
import type { LibraryCustomizationTarget } from '../library/customization/customizationTypes';
import type { OrderDirection } from '../library/customization/storedOrder';
import type { IPTVCustomizationActionsValue } from '../state/contexts/contextValues';
import type { MaterialIconName } from '../ui/ui';
import type { LibraryActionItem } from './LibraryActionMenu';

type Target = LibraryCustomizationTarget & { categoryKey: string };

export interface LibraryTargetActionServices
  extends Pick<
    IPTVCustomizationActionsValue,
    | 'moveLibraryCategory'
    | 'moveLibraryItem'
    | 'hideLibraryTarget'
    | 'protectLibraryTarget'
    | 'unprotectLibraryTarget'
    | 'queueLibraryProtectionTarget'
  > {
  hasPin: boolean;
  /** What waits for a PIN is protected there, once there is one. */
  openPinSetup(): void;
  t(key: TranslationKey): string;
}

/** Where the target stands among its like; an index of -1 is unknown. */
export interface LibraryTargetPlace {
  index: number;
  total: number;
}

const MOVES: readonly [OrderDirection, TranslationKey, MaterialIconName][] = [
  ['up', 'libraryActions.moveUp', 'keyboard-arrow-up'],
  ['down', 'libraryActions.moveDown', 'keyboard-arrow-down'],
  ['start', 'libraryActions.moveStart', 'vertical-align-top'],
  ['end', 'libraryActions.moveEnd', 'vertical-align-bottom'],
];

/** What can be done with every category and title of the library: move, protect and hide. */
export function getLibraryTargetActions(
  target: Target,
  isAdult: boolean,
  { index, total }: LibraryTargetPlace,
  services: LibraryTargetActionServices,
): LibraryActionItem[] {
  const { t, hasPin } = services;
  const { section, categoryKey, providerId } = target;
  const move = (direction: OrderDirection) =>
    target.type === 'category'
      ? services.moveLibraryCategory(section, categoryKey, direction, providerId)
      : services.moveLibraryItem(section, target.itemId, categoryKey, direction, providerId);
  const isFirst = index <= 0;
  const isLast = index === -1 || index >= total - 1;
  return [
    ...MOVES.map(([direction, label, icon]) => ({
      key: `move-${direction}`,
      label: t(label),
      icon,
      disabled: direction === 'up' || direction === 'start' ? isFirst : isLast,
      onPress: () => move(direction),
    })),
    isAdult
      ? {
          key: 'unprotect',
          label: t('libraryActions.unprotect'),
          icon: 'visibility',
          onPress: () => services.unprotectLibraryTarget(target),
        }
      : {
          key: 'protect',
          label: t('libraryActions.protect'),
          icon: 'visibility-off',
          destructive: true,
          closeBeforeRun: !hasPin,
          onPress() {
            if (hasPin) return services.protectLibraryTarget(target);
            services.queueLibraryProtectionTarget(target);
            services.openPinSetup();
          },
        },
    {
      key: 'hide',
      label: t('libraryActions.hide'),
      icon: 'block',
      destructive: true,
      onPress: () => services.hideLibraryTarget(target),
    },
  ];
}
