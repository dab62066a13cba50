/** In the store of the window: there from the damage until people have been told. */
export const HAS_DAMAGE = 'hasDamage';

/**
 * The page that loads next finds an empty database in place of the damaged one, and fills it from the providers.
 * Where the first screen never came, loading once more does not help.
 */
export function startAnewAfterDamage(): void {
  if (sessionStorage.getItem(HAS_DAMAGE)) return;
  sessionStorage.setItem(HAS_DAMAGE, 'yes');
  location.reload();
}
