import { createPublishedValue } from '../../core/publishedValue';
import { requestTvFocus } from '../../tv/focus/focusTvTargetAfterScroll';
import { rememberTvFocusedElement } from '../../tv/focus/rememberTvFocus';
import { getTvFocusMemory } from '../../tv/focus/TvFocusMemory';
import type { ScrollViewElement, TvElement } from '../../ui/ui';
import { HERO_KEY, type HomeRail, type HomeTile, resolveHomeFocusTarget } from './homeTiles';

const SCREEN_ID = 'home';

/** Remembers which tile of the dashboard people were on, and finds it again. */
export class HomeFocus {
  /** The tile that had focus last. It stays marked while focus is in the sidebar. */
  readonly selectedKey = createPublishedValue(this.rememberedKey);
  readonly primary: { current: TvElement | null } = { current: null };
  readonly scroller: { current: ScrollViewElement | null } = { current: null };
  readonly railTops = new Map<string, number>();
  #isFresh = true;
  readonly #tiles;
  readonly #getReturnKey;

  /** `tiles`: the mounted ones by key. `getReturnKey`: what opened the player or the details of a title. */
  constructor(tiles: ReadonlyMap<string, TvElement>, getReturnKey: () => string | undefined) {
    this.#tiles = tiles;
    this.#getReturnKey = getReturnKey;
  }

  get rememberedKey(): string | undefined {
    return getTvFocusMemory().lastFocusedElementByScreen.get(SCREEN_ID);
  }

  remember = (key: string): void => {
    this.#isFresh = false;
    this.selectedKey.set(key);
    rememberTvFocusedElement(getTvFocusMemory(), SCREEN_ID, key);
  };

  /** A rail opens where people come back to. */
  indexToShow(tiles: readonly HomeTile[]): number {
    const keys = tiles.map(({ key }) => key);
    const key = resolveHomeFocusTarget(this.#getReturnKey(), this.rememberedKey, keys);
    return Math.max(0, keys.indexOf(key ?? ''));
  }

  focusPrimary(): boolean {
    return focusElement(this.primary.current);
  }

  /** Back to the tile that people left; without one, the primary element has to do. */
  restore(rails: readonly HomeRail[], hasHero: boolean): boolean {
    const keys = rails.flatMap(({ tiles }) => tiles.map(({ key }) => key));
    const orderedKeys = hasHero ? [HERO_KEY, ...keys] : keys;
    const key = resolveHomeFocusTarget(this.#getReturnKey(), this.rememberedKey, orderedKeys);
    const rail = rails.find(({ tiles }) => tiles.some((tile) => tile.key === key));
    if (!rail || !key || !this.#tiles.has(key)) return this.focusPrimary();
    // Whoever was here before finds everything where it was.
    if (this.#isFresh) this.scrollTo(this.railTops.get(rail.id) ?? 0);
    return this.focusTile(key);
  }

  /** Of a tile. */
  keyOf(element: unknown): string | undefined {
    for (const [key, tile] of this.#tiles) if (tile === element) return key;
    return undefined;
  }

  /** False: it is not mounted. */
  focusTile(key: string): boolean {
    return focusElement(this.#tiles.get(key));
  }

  scrollTo(y: number): void {
    this.scroller.current?.scrollTo({ y, animated: false });
  }
}

function focusElement(element: TvElement | null | undefined): boolean {
  element?.focus?.();
  requestTvFocus(element);
  return Boolean(element);
}
