import { getReadableTextColor } from '../../core/theme/colorContrast';
import { colors } from '../../core/theme/colors';
import type { CollectionItem } from '../../library/collectionTypes';
import type { LibrarySection } from '../../library/libraryTypes';
import { getPosterUri } from '../../tv/lists/getPosterUri';
import type { MaterialIconName } from '../../ui/ui';

const TYPES: Record<LibrarySection, { iconName: MaterialIconName; color: string }> = {
  live: { iconName: 'tv', color: colors.live },
  series: { iconName: 'live-tv', color: colors.success },
  vod: { iconName: 'movie', color: colors.warning },
};

/** What the tile of a channel, film or series shows whatever list it is in. */
export function getCollectionTileLook({ type, icon, providerName }: CollectionItem) {
  const { iconName, color } = TYPES[type];
  return {
    iconName,
    imageFit: type === 'live' ? 'contain' : 'cover',
    imageUri: getPosterUri(icon),
    providerName,
    typeBadge: { iconName, color, foreground: getReadableTextColor(color) },
  } as const;
}
