import type { ProviderProfile } from '../../core/providerProfile';
import type { LibraryCustomizationState } from '../../library/customization/customizationTypes';
import type { LibrarySection } from '../../library/libraryTypes';

export interface HiddenContent {
  profile: ProviderProfile;
  section: LibrarySection;
  count: number;
}

const SECTIONS: readonly LibrarySection[] = ['live', 'vod', 'series'];

/** Where people have hidden categories or titles, and how many. */
export function listHiddenContent(
  profiles: readonly ProviderProfile[],
  customization: LibraryCustomizationState,
): HiddenContent[] {
  return profiles.flatMap((profile) =>
    SECTIONS.flatMap((section) => {
      const hidden = customization.profiles[profile.id]?.[section];
      const count = hidden ? hidden.hiddenCategoryKeys.length + hidden.hiddenItemIds.length : 0;
      return count > 0 ? [{ profile, section, count }] : [];
    }),
  );
}
