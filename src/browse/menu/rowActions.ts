import type { TranslationKey } from '../../core/i18n/resources';
import { favoriteOf } from '../../library/collections/favoriteOf';
import { getLibraryCategoryKey } from '../../library/customization/categoryKeys';
import type { LibraryCustomizationTarget } from '../../library/customization/customizationTypes';
import type { OrderDirection } from '../../library/customization/storedOrder';
import type { LibrarySection } from '../../library/libraryTypes';
import type { IPTVCustomizationActionsValue } from '../../state/contexts/contextValues';
import type { MaterialIconName } from '../../ui/ui';
import type { LibraryActionItem } from '../LibraryActionMenu';
import type { ProviderLibraryDataGroup } from '../libraryGroups';
import { type FavoriteActionServices, favoriteAction } from './favoriteAction';
import type { RowItem, RowMenuTarget, RowPlace } from './rowMenuTarget';

type Target = LibraryCustomizationTarget & { categoryKey: string };

export interface RowActionServices
  extends FavoriteActionServices,
    Pick<
      IPTVCustomizationActionsValue,
      | 'moveLibraryCategory'
      | 'moveLibraryItem'
      | 'hideLibraryTarget'
      | 'protectLibraryTarget'
      | 'unprotectLibraryTarget'
      | 'queueLibraryProtectionTarget'
    > {
  groups: readonly ProviderLibraryDataGroup[];
  hasPin: boolean;
  /** What waits for a PIN is protected there, once there is one. */
  openPinSetup(): void;
  t(key: TranslationKey, values?: Record<string, string>): string;
}

const MOVES: readonly [OrderDirection, TranslationKey, MaterialIconName][] = [
  ['up', 'libraryActions.moveUp', 'keyboard-arrow-up'],
  ['down', 'libraryActions.moveDown', 'keyboard-arrow-down'],
  ['start', 'libraryActions.moveStart', 'vertical-align-top'],
  ['end', 'libraryActions.moveEnd', 'vertical-align-bottom'],
];
const NOWHERE: RowPlace = { index: -1, total: 0 };

/** What can be done with a category, a channel or a title of the library. */
export function getRowActions(
  section: LibrarySection,
  target: RowMenuTarget,
  services: RowActionServices,
): LibraryActionItem[] {
  if (target.kind === 'category') {
    const { key, categoryKey, providerId, isAdult } = target.group;
    const { groups } = services;
    const place = { index: groups.findIndex((group) => group.key === key), total: groups.length };
    return targetActions({ type: 'category', section, categoryKey, providerId }, isAdult, place, services);
  }
  const item = target.kind === 'channel' ? target.channel : target.title;
  return [
    favoriteAction(favoriteOf(item, section), services),
    ...targetActions(itemTarget(section, item), item.isAdult === true, target.place ?? NOWHERE, services),
  ];
}

/** As the customisation knows the item. */
export const itemTarget = (section: LibrarySection, item: RowItem) =>
  ({
    type: 'item',
    section,
    itemId: item.id,
    categoryKey: getLibraryCategoryKey(section, item),
    providerId: item.providerId,
  }) as const;

/** Move, protect and hide. */
function targetActions(
  target: Target,
  isAdult: boolean,
  { index, total }: RowPlace,
  services: RowActionServices,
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
