import type { LibraryActionItem } from '../../browse/LibraryActionMenu';
import type { ProviderLibraryDataGroup } from '../../browse/libraryGroups';
import {
  getLibraryTargetActions,
  type LibraryTargetActionServices,
  type LibraryTargetPlace,
} from '../../browse/libraryTargetActions';
import type { TranslationKey } from '../../core/i18n/resources';
import { favoriteOf } from '../../library/collections/favoriteOf';
import { getLibraryCategoryKey } from '../../library/customization/categoryKeys';
import type { IPTVCollectionsValue, IPTVCustomizationActionsValue } from '../../state/contexts/contextValues';
import { findEpgCandidates, getEpgChannelLabel } from './findEpgCandidates';
import type { LiveChannel } from './LiveChannelList';

/** What the menu of the live tab is open for. */
export type LiveActionMenuTarget =
  | { kind: 'category'; group: ProviderLibraryDataGroup }
  | {
      kind: 'channel' | 'epgMatch';
      channel: LiveChannel;
      /** In the order screen's list, when the menu was asked for there. */
      place?: LibraryTargetPlace;
    };

export interface LiveActionServices
  extends Omit<LibraryTargetActionServices, 't'>,
    Pick<IPTVCollectionsValue, 'isFavorite' | 'addFavorite' | 'removeFavorite'>,
    Pick<IPTVCustomizationActionsValue, 'setLibraryEpgChannelMatch' | 'clearLibraryEpgChannelMatch'> {
  groups: readonly ProviderLibraryDataGroup[];
  channels: readonly LiveChannel[];
  /** The channels of the guide. */
  guideKeys: readonly string[];
  open(target: LiveActionMenuTarget): void;
  t(key: TranslationKey, values?: Record<string, string>): string;
}

export function getLiveActions(
  target: LiveActionMenuTarget,
  services: LiveActionServices,
): LibraryActionItem[] {
  if (target.kind === 'category') return categoryActions(target.group, services);
  if (target.kind === 'epgMatch') return epgMatchActions(target.channel, services);
  return channelActions(target.channel, target.place, services);
}

function categoryActions(group: ProviderLibraryDataGroup, services: LiveActionServices) {
  const { categoryKey, providerId, isAdult } = group;
  const { groups } = services;
  const place = { index: groups.findIndex(({ title }) => title === group.title), total: groups.length };
  return getLibraryTargetActions(
    { type: 'category', section: 'live', categoryKey, providerId },
    isAdult,
    place,
    services,
  );
}

const itemTarget = (channel: LiveChannel) =>
  ({
    type: 'item',
    section: 'live',
    itemId: channel.id,
    categoryKey: getLibraryCategoryKey('live', channel),
    providerId: channel.providerId,
  }) as const;

function channelActions(
  channel: LiveChannel,
  place: LibraryTargetPlace | undefined,
  services: LiveActionServices,
): LibraryActionItem[] {
  const { channels, guideKeys, t } = services;
  const isFavorite = services.isFavorite(channel.libraryKey);
  const loadedPlace = { index: channels.findIndex(({ id }) => id === channel.id), total: channels.length };
  return [
    {
      key: 'favorite',
      label: t(isFavorite ? 'libraryActions.removeFavorite' : 'libraryActions.addFavorite'),
      icon: isFavorite ? 'favorite' : 'favorite-border',
      onPress: () =>
        isFavorite
          ? services.removeFavorite(channel.libraryKey)
          : services.addFavorite(favoriteOf(channel, 'live')),
    },
    {
      key: 'epg-match',
      label: channel.epgChannelId
        ? t('libraryActions.epgMatchCurrent', { id: getEpgChannelLabel(channel.epgChannelId) })
        : t('libraryActions.epgMatch'),
      icon: 'event-note',
      disabled: guideKeys.length === 0,
      keepOpenAfterRun: true,
      onPress: () => services.open({ kind: 'epgMatch', channel, place }),
    },
    ...getLibraryTargetActions(itemTarget(channel), channel.isAdult === true, place ?? loadedPlace, services),
  ];
}

function epgMatchActions(channel: LiveChannel, services: LiveActionServices): LibraryActionItem[] {
  const { t } = services;
  const target = itemTarget(channel);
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
