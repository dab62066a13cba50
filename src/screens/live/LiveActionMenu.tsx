import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { LibraryActionMenu, type LibraryActionMenuProps } from '../../browse/LibraryActionMenu';
import type { ProviderLibraryDataGroup } from '../../browse/libraryGroups';
import {
  useIPTVCollections,
  useIPTVCustomizationActions,
  useIPTVEpgLibrary,
  useIPTVParental,
} from '../../state';
import { useNavigation } from '../../ui/ui';
import type { LiveChannel } from './LiveChannelList';
import { getLiveActions, type LiveActionMenuTarget } from './liveActions';

interface LiveActionMenuProps extends Pick<LibraryActionMenuProps, 'onClose'> {
  target: LiveActionMenuTarget;
  groups: readonly ProviderLibraryDataGroup[];
  channels: readonly LiveChannel[];
  onOpen(target: LiveActionMenuTarget): void;
}

const SUBTITLES = {
  category: 'libraryActions.categorySubtitle',
  channel: 'libraryActions.liveSubtitle',
  epgMatch: 'libraryActions.epgMatchSubtitle',
} as const;

export function LiveActionMenu({ target, groups, channels, onOpen, onClose }: LiveActionMenuProps) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { epg } = useIPTVEpgLibrary();
  const { pin } = useIPTVParental();
  const collections = useIPTVCollections();
  const customization = useIPTVCustomizationActions();
  // With a large guide the search for its channels takes a while.
  const actions = useMemo(
    () =>
      getLiveActions(target, {
        ...collections,
        ...customization,
        groups,
        channels,
        guideKeys: Object.keys(epg),
        hasPin: pin !== null,
        open: onOpen,
        openPinSetup: () => navigation.navigate('PinSetup'),
        t,
      }),
    [target, groups, channels, epg, pin, collections, customization, navigation, onOpen, t],
  );
  return (
    <LibraryActionMenu
      // The entry that led from one to the other has gone, and the focus with it.
      key={target.kind}
      actions={actions}
      onClose={onClose}
      subtitle={t(SUBTITLES[target.kind])}
      title={target.kind === 'category' ? target.group.title : target.channel.name}
    />
  );
}
