import { Catalogue, type CatalogueSize, type Category, type Movie } from './catalogue';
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
 * An offer with more films than anybody reads in one go. Some come and others go at any time. The first category lists
 * the newest of them, which name another one as theirs.
 */
export class LargeCatalogue extends Catalogue {
  /** By number, the newest first. */
  readonly #films: number[] = [];
  readonly #byCategory = new Map<Category, number[]>();
  #added = 0;
  #removed = 0;

  constructor(size: CatalogueSize, seed?: number) {
    super(size, seed);
    this.movieCategories.length = 0;
    for (let index = 0; index < CATEGORY_COUNT; index += 1) this.movieCategories.push(nameCategory(index));
    for (const category of this.movieCategories) this.#byCategory.set(category, []);
    this.addMovies(size.movies);
  }

  override movie(index: number): Movie {
    return { ...super.movie(index), category: this.#categoryOf(index) };
  }

  #categoryOf(index: number): Category {
    const isInLargest = chance(this.seed, 31, index) < SHARE_OF_LARGEST;
    const others = CATEGORY_COUNT - FIRST_OF_OTHERS;
    const place = FIRST_OF_OTHERS + Math.floor(chance(this.seed, 32, index) * others);
    return this.movieCategories[isInLargest ? 1 : place]!;
  }

  /** Whatever it has is for other accounts. */
  get closedCategory(): Category {
    return this.movieCategories[2]!;
  }

  /** The numbers of the films that a category lists, the newest first. */
  listMovies(categoryId: string): readonly number[] {
    const [newest, ...others] = this.movieCategories;
    if (categoryId === newest!.id) return this.#films.slice(0, NEWEST_COUNT);
    const category = others.find(({ id }) => id === categoryId);
    return category ? this.#byCategory.get(category)! : this.#films;
  }

  addMovies(count: number): void {
    const lists = [this.#films, ...this.#byCategory.values()];
    for (const list of lists) list.reverse();
    for (const end = this.#added + count; this.#added < end; this.#added += 1) {
      this.#films.push(this.#added);
      this.#byCategory.get(this.#categoryOf(this.#added))!.push(this.#added);
    }
    for (const list of lists) list.reverse();
    this.size.movies = this.#added;
  }

  removeMovies(count: number): void {
    for (let left = count; left > 0; left -= 1) {
      this.#removed += 1;
      const place = Math.floor(chance(this.seed, 33, this.#removed) * this.#films.length);
      const [film] = this.#films.splice(place, 1);
      const list = this.#byCategory.get(this.#categoryOf(film!))!;
      list.splice(list.indexOf(film!), 1);
    }
  }
}
