import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { stripCatalogDisplayPrefix } from '../../core/displayText/stripCatalogDisplayPrefix';
import type { LibrarySection } from '../../library/libraryTypes';
import { useIPTVCollections, useIPTVCustomizationActions, useIPTVParental } from '../../state';
import { useNavigation } from '../../ui/ui';
import { type LibraryActionItem, LibraryActionMenu, type LibraryActionMenuProps } from '../LibraryActionMenu';
import type { ProviderLibraryDataGroup } from '../libraryGroups';
import { getRowActions, type RowActionServices } from './rowActions';
import type { RowMenuTarget } from './rowMenuTarget';

export interface RowMenuProps extends Pick<LibraryActionMenuProps, 'subtitle' | 'onClose'> {
  section: LibrarySection;
  target: RowMenuTarget;
  groups: readonly ProviderLibraryDataGroup[];
  /** For a section that has more to offer than what can be done with every row. */
  getActions?(services: RowActionServices): LibraryActionItem[];
}

const SUBTITLES = {
  live: 'libraryActions.liveSubtitle',
  vod: 'libraryActions.movieSubtitle',
  series: 'libraryActions.seriesSubtitle',
} as const;

function titleOf(target: RowMenuTarget): string {
  if (target.kind === 'category') return target.group.title;
  return target.kind === 'channel' ? target.channel.name : stripCatalogDisplayPrefix(target.title.name);
}

/** What can be done with a row that the order screen has handed back: a category, a channel or a title. */
export function RowMenu({ section, target, groups, getActions, ...menu }: RowMenuProps) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { pin } = useIPTVParental();
  const collections = useIPTVCollections();
  const customization = useIPTVCustomizationActions();
  const actions = useMemo(() => {
    const services: RowActionServices = {
      ...collections,
      ...customization,
      groups,
      hasPin: pin !== null,
      openPinSetup: () => navigation.navigate('PinSetup'),
      t,
    };
    return getActions ? getActions(services) : getRowActions(section, target, services);
  }, [section, target, groups, getActions, pin, collections, customization, navigation, t]);
  const subtitle = target.kind === 'category' ? 'libraryActions.categorySubtitle' : SUBTITLES[section];
  return <LibraryActionMenu subtitle={t(subtitle)} {...menu} actions={actions} title={titleOf(target)} />;
}
