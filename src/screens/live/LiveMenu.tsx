import { useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { RowMenu, type RowMenuProps } from '../../browse/menu/RowMenu';
import type { RowActionServices } from '../../browse/menu/rowActions';
import { useIPTVCustomizationActions, useIPTVEpgLibrary } from '../../state';
import type { LiveChannel } from './LiveChannelList';
import { getLiveActions, type LiveActionMenuTarget } from './liveActions';

interface LiveMenuProps extends Pick<RowMenuProps, 'target' | 'groups' | 'onClose'> {
  channels: readonly LiveChannel[];
}

/** The menu of a row, and in its place the channels of the guide that one of the list can have. */
export function LiveMenu({ channels, ...menu }: LiveMenuProps) {
  const { t } = useTranslation();
  const { epg } = useIPTVEpgLibrary();
  const customization = useIPTVCustomizationActions();
  const [shown, open] = useState<LiveActionMenuTarget>(menu.target);
  const getActions = useCallback(
    (services: RowActionServices) => {
      const guideKeys = Object.keys(epg);
      return getLiveActions(shown, { ...customization, ...services, channels, guideKeys, open });
    },
    [shown, channels, epg, customization],
  );
  return (
    <RowMenu
      {...menu}
      // The entry that led from one to the other has gone, and the focus with it.
      key={shown.kind}
      getActions={getActions}
      section="live"
      {...(shown.kind === 'epgMatch' && { subtitle: t('libraryActions.epgMatchSubtitle') })}
    />
  );
}
