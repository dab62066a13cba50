/*
 * Shows the menu of actions for one target, a category or a title. State and navigation are
 * gathered into one object, getPosterActions turns it into the list of actions, and
 * LibraryActionMenu draws that list.
 */
import { useTranslation } from 'react-i18next';
import { LibraryActionMenu, type LibraryActionMenuProps } from '../../browse/LibraryActionMenu';
import { stripCatalogDisplayPrefix } from '../../library/displayText/stripCatalogDisplayPrefix';
import { useIPTVCollections, useIPTVCustomizationActions, useIPTVParental } from '../../state';
import { useNavigation } from '../../ui/ui';
import { getPosterActions, type PosterMenuTarget } from './posterActions';
import { POSTER_KINDS, type PosterKind } from './posterKinds';

interface PosterActionMenuProps extends Pick<LibraryActionMenuProps, 'onClose'> {
  kind: PosterKind;
  target: PosterMenuTarget;
}

export function PosterActionMenu({ kind, target, onClose }: PosterActionMenuProps) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { pin } = useIPTVParental();
  const collections = useIPTVCollections();
  const customization = useIPTVCustomizationActions();
  const { section, menuSubtitle } = POSTER_KINDS[kind];
  // TypeScript narrows target through this constant, which is why target.group and target.title
  // can both be read below without another check.
  const isCategory = target.kind === 'category';
  // The named entries come after the two spreads, so they win over an entry of the same name. A
  // pin counts as set unless it is null.
  const actions = getPosterActions(target, {
    ...collections,
    ...customization,
    section,
    hasPin: pin !== null,
    openPinSetup: () => navigation.navigate('PinSetup'),
    t,
  });
  return (
    <LibraryActionMenu
      actions={actions}
      onClose={onClose}
      subtitle={t(isCategory ? 'libraryActions.categorySubtitle' : menuSubtitle)}
      title={isCategory ? target.group.title : stripCatalogDisplayPrefix(target.title.name)}
    />
  );
}
