import type { LibraryActionItem } from '../../browse/LibraryActionMenu';
import { getRowActions, itemTarget, type RowActionServices } from '../../browse/menu/rowActions';
import type { RowMenuTarget } from '../../browse/menu/rowMenuTarget';
import type { IPTVCustomizationActionsValue } from '../../state/contexts/contextValues';
import { findEpgCandidates, getEpgChannelLabel } from './findEpgCandidates';
import type { LiveChannel } from './LiveChannelList';

/** What the menu of the live tab shows: the actions of a row, or what a channel can be matched with. */
export type LiveActionMenuTarget = RowMenuTarget | { kind: 'epgMatch'; channel: LiveChannel };

export interface LiveActionServices
  extends RowActionServices,
    Pick<IPTVCustomizationActionsValue, 'setLibraryEpgChannelMatch' | 'clearLibraryEpgChannelMatch'> {
  channels: readonly LiveChannel[];
  /** The channels of the guide. */
  guideKeys: readonly string[];
  open(target: LiveActionMenuTarget): void;
}

export function getLiveActions(
  target: LiveActionMenuTarget,
  services: LiveActionServices,
): LibraryActionItem[] {
  if (target.kind === 'epgMatch') return epgMatchActions(target.channel, services);
  if (target.kind !== 'channel') return getRowActions('live', target, services);
  const { channel } = target;
  const { channels } = services;
  const loadedPlace = { index: channels.findIndex(({ id }) => id === channel.id), total: channels.length };
  const actions = getRowActions('live', { ...target, place: target.place ?? loadedPlace }, services);
  // Behind the favourite.
  return actions.toSpliced(1, 0, epgMatchAction(channel, services));
}

function epgMatchAction(channel: LiveChannel, { guideKeys, open, t }: LiveActionServices): LibraryActionItem {
  return {
    key: 'epg-match',
    label: channel.epgChannelId
      ? t('libraryActions.epgMatchCurrent', { id: getEpgChannelLabel(channel.epgChannelId) })
      : t('libraryActions.epgMatch'),
    icon: 'event-note',
    disabled: guideKeys.length === 0,
    keepOpenAfterRun: true,
    onPress: () => open({ kind: 'epgMatch', channel }),
  };
}

function epgMatchActions(channel: LiveChannel, services: LiveActionServices): LibraryActionItem[] {
  const { t } = services;
  const target = itemTarget('live', channel);
  const candidates = findEpgCandidates(channel, services.guideKeys, services.channels);
  const clear: LibraryActionItem = {
    key: 'clear-epg-match',
    label: t('libraryActions.clearEpgMatch'),
    icon: 'link-off',
    onPress: () => services.clearLibraryEpgChannelMatch(target),
  };
  const none: LibraryActionItem = {
    key: 'no-epg-candidates',
    label: t('libraryActions.epgNoCandidates'),
    icon: 'event-busy',
    disabled: true,
    onPress() {},
  };
  return [
    ...(channel.epgChannelId ? [clear] : []),
    ...(candidates.length === 0 ? [none] : []),
    ...candidates.map(({ key, id, isCurrent, usedBy }): LibraryActionItem => {
      const label = usedBy
        ? t('libraryActions.epgCandidateConflict', { id, name: usedBy })
        : isCurrent
          ? t('libraryActions.epgCandidateCurrent', { id })
          : id;
      return {
        key: `epg-${key}`,
        label,
        icon: isCurrent ? 'radio-button-checked' : 'radio-button-unchecked',
        disabled: isCurrent || usedBy !== undefined,
        onPress: () => services.setLibraryEpgChannelMatch(target, key),
      };
    }),
  ];
}
