import { RELEASE } from '../../../release.mjs';

/** Pages of the maker's website, and the service behind it; a build without a website has none. */
const addressOf = (path: string): string | null => RELEASE.website && `${RELEASE.website}/${path}`;

export const LEGAL_URLS = {
  imprint: addressOf('redizevodeziz/app/imprint'),
  privacy: addressOf('redizevodeziz/app/privacy'),
  support: addressOf('redizevodeziz/app/support'),
  terms: addressOf('redizevodeziz/app/terms'),
  contentRights: addressOf('redizevodeziz/app/content-rights'),
  openSource: addressOf('redizevodeziz/app/licenses'),
};

export const PLAYER_DIAGNOSTICS_UPLOAD_URL = addressOf('redizevodeziz/updates/api/player-diagnostics');

const GUIDES: Readonly<Record<string, string>> = {
  en: 'guides',
  de: 'anleitungen',
  fr: 'guides-installation',
  el: 'odigoi',
};

/** How to set up and use the app on this kind of device. */
export function getPlatformHelpUrl(platformOS: string, isTV: boolean, language = 'en'): string | null {
  const [spoken = ''] = language.toLowerCase().split(/[-_]/);
  const known = Object.hasOwn(GUIDES, spoken) ? spoken : 'en';
  const [handheld, television] = platformOS === 'ios' ? ['ios', 'tvos'] : ['android', 'android-tv'];
  return addressOf(`${known}/${GUIDES[known]}/#vlp-${isTV ? television : handheld}`);
}
