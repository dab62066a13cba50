import type { ProviderLibraryDataGroup } from '../../browse/libraryGroups';
import { playerLayout } from '../../core/theme/layoutTokens';
import { TVCategoryDrawer } from '../../tv/kit';
import { TVCategoryRail } from '../../tv/lists/TVCategoryRail';

export interface PlayerCategoryDrawerProps {
  categories: readonly ProviderLibraryDataGroup[];
  selectedKey: string | undefined;
  title: string;
  onSelect(category: ProviderLibraryDataGroup): void;
  onClose(): void;
}

/** The categories of channels over the left edge of the picture. Mount it to open it. */
export function PlayerCategoryDrawer(props: PlayerCategoryDrawerProps) {
  const { categories, selectedKey, title, onSelect, onClose } = props;
  return (
    <TVCategoryDrawer onClose={onClose} title={title} visible width={playerLayout.liveDrawerWidth}>
      <TVCategoryRail
        compact
        initialFocusKey={selectedKey}
        items={categories}
        navigationActive
        onPressItem={onSelect}
        selectedKey={selectedKey}
        showHeader={false}
        title={title}
      />
    </TVCategoryDrawer>
  );
}
