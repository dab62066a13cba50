import type { HomeTabId } from '../../../core/routeParams';

/** Names a mounted tab: live list and guide are one. */
export type HomeMountKey = Exclude<HomeTabId, 'epg'>;

export const MOBILE_MOUNTED_TAB_LIMIT = 4;

export const getHomeMobileMountKey = (tab: HomeTabId): HomeMountKey => (tab === 'epg' ? 'channels' : tab);

/** The tabs that stay mounted once `tab` is shown, the one used last at the end. The dashboard always stays. */
export function rememberHomeMobileMount(
  mountedKeys: readonly HomeMountKey[],
  tab: HomeTabId,
): readonly HomeMountKey[] {
  const newest = getHomeMobileMountKey(tab);
  const keys = [...mountedKeys.filter((key) => key !== newest), newest];
  if (keys.length <= MOBILE_MOUNTED_TAB_LIMIT) return keys;
  const oldest = keys.find((key) => key !== 'home' && key !== newest);
  return keys.filter((key) => key !== oldest);
}
