/*
 * Shows the library action menu for one dashboard tile. The actions come from
 * `getHomeTileActions`, which gets the caller's playback and rail services merged with the
 * collections, the hide action and the translator.
 */
import { useTranslation } from 'react-i18next';
import { LibraryActionMenu, type LibraryActionMenuProps } from '../../browse/LibraryActionMenu';
import { titleOfEntry } from '../../browse/watchedEntryTexts';
import { useIPTVCollections, useIPTVCustomizationActions } from '../../state';
import { getHomeTileActions, type HomeTileActionServices } from './homeTileActions';
import type { HomeTile } from './homeTiles';

export interface HomeTileMenuProps
  extends Pick<LibraryActionMenuProps, 'onClose'>,
    Pick<HomeTileActionServices, 'playback' | 'dropFromRails'> {
  tile: HomeTile;
}

export function HomeTileMenu({ tile, onClose, ...services }: HomeTileMenuProps) {
  const { t } = useTranslation();
  const collections = useIPTVCollections();
  const { hideLibraryTarget } = useIPTVCustomizationActions();
  // Taken apart together, so that the check of `kind` below also narrows `item`: a recent entry
  // gets its title from `titleOfEntry`, the other kinds from `name`.
  const { kind, item } = tile;
  return (
    <LibraryActionMenu
      actions={getHomeTileActions(tile, { ...services, ...collections, hideLibraryTarget, t })}
      onClose={onClose}
      title={kind === 'recent' ? titleOfEntry(item) : item.name}
    />
  );
}
