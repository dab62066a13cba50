import type { TranslationKey } from '../../core/i18n/resources';
import type { MaterialIconName } from '../../ui/ui';

interface SettingsCategory {
  labelKey: TranslationKey;
  icon: MaterialIconName;
  /** The row that takes the focus when people enter the category. */
  firstRow: string;
}

export const SETTINGS_CATEGORIES = {
  playlists: { labelKey: 'settings.category.playlists', icon: 'tv', firstRow: 'addProvider' },
  general: { labelKey: 'settings.category.general', icon: 'settings', firstRow: 'updateInterval' },
  playback: {
    labelKey: 'settings.category.playback',
    icon: 'play-circle-outline',
    firstRow: 'overlayAutoHide',
  },
  parental: { labelKey: 'settings.category.parental', icon: 'shield', firstRow: 'pin' },
  advanced: { labelKey: 'settings.category.advanced', icon: 'storage', firstRow: 'playerType' },
} as const satisfies Record<string, SettingsCategory>;

export type SettingsCategoryId = keyof typeof SETTINGS_CATEGORIES;

export const SETTINGS_CATEGORY_ORDER = Object.keys(SETTINGS_CATEGORIES) as SettingsCategoryId[];
