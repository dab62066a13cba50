/** In the store of the window: there from the damage until people have been told. */
const HAS_DAMAGE = 'hasDamage';

// Known from the start: a page that finds damage itself can still complete its first screen before it has gone,
// and what it tells then goes with it.
let isStartedAnew = sessionStorage.getItem(HAS_DAMAGE) !== null;

/**
 * The page that loads next finds an empty database in place of the damaged one, and fills it from the providers.
 * Where the first screen never came, loading once more does not help.
 */
export function startAnewAfterDamage(): void {
  if (sessionStorage.getItem(HAS_DAMAGE)) return;
  sessionStorage.setItem(HAS_DAMAGE, 'yes');
  location.reload();
}

/** Whether the page before this one found damage and nobody has told of it; asking takes it as told. */
export function takeDamageToTell(): boolean {
  if (!isStartedAnew) return false;
  isStartedAnew = false;
  sessionStorage.removeItem(HAS_DAMAGE);
  return true;
}
