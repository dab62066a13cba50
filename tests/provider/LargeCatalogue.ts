import { Catalogue, type CatalogueSize, type Category, type Movie, type Series } from './catalogue';
import { COUNTRIES, GENRES } from './names';
import { chance } from './random';

const CATEGORY_COUNT = 60;
/** 7,000 of 80,000 films. */
const SHARE_OF_LARGEST = 7 / 80;
const NEWEST_COUNT = 200;
/** The newest films, the largest category, and the one that is closed come first. */
const FIRST_OF_OTHERS = 3;

function nameCategory(index: number): Category {
  const { code } = COUNTRIES[index % COUNTRIES.length]!;
  const round = Math.floor(index / COUNTRIES.length);
  const name = `${code} | ${GENRES[round % GENRES.length]}${round < GENRES.length ? '' : ' 2'}`;
  return { id: String(index + 1), name: index === 0 ? 'New films' : name, isAdult: false };
}

/**
 * An offer with more titles than anybody reads in one go. Some come, go or move to another category at any time. The first
 * category lists the newest films, which name another one as theirs.
 */
export class LargeCatalogue extends Catalogue {
  /** By number, the newest first. Series are the numbers below zero. */
  readonly #titles: number[] = [];
  readonly #byCategory = new Map<Category, number[]>();
  readonly #moved = new Map<number, Category>();
  #added = 0;
  #addedSeries = 0;
  #removed = 0;

  constructor(size: CatalogueSize, seed?: number) {
    super(size, seed);
    this.movieCategories.length = 0;
    for (let index = 0; index < CATEGORY_COUNT; index += 1) this.movieCategories.push(nameCategory(index));
    for (const category of this.movieCategories) this.#byCategory.set(category, []);
    const { length } = this.seriesCategories;
    this.seriesCategories.splice(0, length, ...this.movieCategories.slice(FIRST_OF_OTHERS).slice(0, length));
    this.addSeries(size.series);
    this.addMovies(size.movies);
  }

  override movie(index: number): Movie {
    return { ...super.movie(index), category: this.#categoryOf(index) };
  }

  override series(index: number): Series {
    return { ...super.series(index), category: this.#categoryOf(-1 - index) };
  }

  #categoryOf(title: number): Category {
    const moved = this.#moved.get(title);
    if (moved || title < 0) return moved ?? super.series(-1 - title).category;
    const isInLargest = chance(this.seed, 31, title) < SHARE_OF_LARGEST;
    const others = CATEGORY_COUNT - FIRST_OF_OTHERS;
    const place = FIRST_OF_OTHERS + Math.floor(chance(this.seed, 32, title) * others);
    return this.movieCategories[isInLargest ? 1 : place]!;
  }

  /** Whatever it has is for other accounts. */
  get closedCategory(): Category {
    return this.movieCategories[2]!;
  }

  /** The numbers of the titles that a category lists, the newest first. */
  listTitles(categoryId: string): readonly number[] {
    if (categoryId === '*') return this.#titles;
    const [newest, ...others] = this.movieCategories;
    if (categoryId === newest!.id) return this.listMovies('*').slice(0, NEWEST_COUNT);
    const category = others.find(({ id }) => id === categoryId);
    return category ? this.#byCategory.get(category)! : [];
  }

  /** The films among them. */
  listMovies(categoryId: string): readonly number[] {
    return this.listTitles(categoryId).filter((title) => title >= 0);
  }

  addMovies(count: number): void {
    this.size.movies = this.#added + count;
    this.#add(Array.from({ length: count }, () => this.#added++));
  }

  addSeries(count: number): void {
    this.size.series = this.#addedSeries + count;
    this.#add(Array.from({ length: count }, () => -1 - this.#addedSeries++));
  }

  #add(titles: readonly number[]): void {
    const lists = [this.#titles, ...this.#byCategory.values()];
    for (const list of lists) list.reverse();
    for (const title of titles) {
      this.#titles.push(title);
      this.#byCategory.get(this.#categoryOf(title))!.push(title);
    }
    for (const list of lists) list.reverse();
  }

  removeMovies(count: number): void {
    for (let left = count; left > 0; left -= 1) {
      this.#removed += 1;
      const films = this.listMovies('*');
      this.remove(films[Math.floor(chance(this.seed, 33, this.#removed) * films.length)]!);
    }
  }

  remove(title: number): void {
    for (const list of [this.#titles, this.#byCategory.get(this.#categoryOf(title))!])
      list.splice(list.indexOf(title), 1);
  }

  /** It stands there among those that came when it did. */
  move(title: number, category: Category): void {
    const before = this.#byCategory.get(this.#categoryOf(title))!;
    before.splice(before.indexOf(title), 1);
    this.#moved.set(title, category);
    const places = new Map(this.#titles.map((each, place) => [each, place]));
    const list = this.#byCategory.get(category)!;
    list.push(title);
    list.sort((a, b) => places.get(a)! - places.get(b)!);
  }
}
