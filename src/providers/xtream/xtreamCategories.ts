import { type FetchWithProxyOptions, fetchWithProxy } from '../../core/http/fetchWithProxy';
import { translationService } from '../../core/i18n/translationService';
import type { LibraryCategory, LibraryKind, LibrarySection } from '../../library/libraryTypes';
import { toJsonList } from '../json/toJsonList';
import { isJsonObject, type JsonObject } from '../jsonObject';
import { readShortJson } from '../readShortJson';

export interface XtreamCategoryInfo {
  /** As the server gives it, possibly absent. */
  name: string | undefined;
  isAdult: boolean;
}

export type XtreamCategoryMap = Map<string, XtreamCategoryInfo>;
export type XtreamCategoryRow = Omit<LibraryCategory, 'count'>;

export interface XtreamCategoryFetchResult {
  liveCatData: unknown[];
  vodCatData: unknown[];
  seriesCatData: unknown[];
  /** Sections whose list did not come: without it, adult items would lose their mark. */
  failures: Partial<Record<LibrarySection, Error>>;
  liveCategoryIds: string[];
  vodCategoryIds: string[];
  seriesCategoryIds: string[];
  providerCategories: Record<LibraryKind, XtreamCategoryRow[]>;
}

const trimmedId = (entry: unknown) => String((isJsonObject(entry) ? entry.category_id : null) ?? '').trim();

export function isXtreamAdultCategory(
  category: JsonObject,
  name = String(category.category_name ?? ''),
): boolean {
  return String(category.adult) === '1' || String(category.is_adult) === '1' || /xxx/i.test(name);
}

/** The ids by which a list can be asked for; "0" and "*" stand for all categories. */
export function categoryIdsFrom(categories: unknown): string[] {
  if (!Array.isArray(categories)) return [];
  return categories.map(trimmedId).filter((id) => id !== '' && id !== '0' && id !== '*');
}

/** A later entry with the same id takes the place of an earlier one, also across lists. */
export function buildXtreamCategoryMap(...lists: unknown[]): XtreamCategoryMap {
  const map: XtreamCategoryMap = new Map();
  for (const list of lists) {
    if (!Array.isArray(list)) continue;
    for (const category of list) {
      if (!isJsonObject(category)) continue;
      map.set(String(category.category_id), {
        name: category.category_name as string | undefined,
        isAdult: isXtreamAdultCategory(category),
      });
    }
  }
  return map;
}

export function toProviderCategories(
  providerId: string,
  kind: LibraryKind,
  categories: unknown,
): XtreamCategoryRow[] {
  if (!Array.isArray(categories)) return [];
  return categories.flatMap((category, sortOrder) => {
    const categoryId = trimmedId(category);
    if (!categoryId) return [];
    const name = String(category.category_name ?? categoryId).trim() || 'Uncategorized';
    return [
      { providerId, kind, categoryId, name, sortOrder, isAdult: isXtreamAdultCategory(category, name) },
    ];
  });
}

/** The server has categories, but not now or not for everybody. */
const REFUSALS = [401, 403, 429];
const NOT_OFFERED = 404;

const ACTIONS: Record<LibrarySection, string> = {
  live: 'get_live_categories',
  vod: 'get_vod_categories',
  series: 'get_series_categories',
};

async function readCategories(url: string, fetchOptions?: FetchWithProxyOptions): Promise<unknown[]> {
  const reply = await fetchWithProxy(url, fetchOptions);
  const { status } = reply;
  const isRefused = REFUSALS.includes(status) || status >= 500;
  if (!isRefused && status !== NOT_OFFERED) return toJsonList(await readShortJson(reply));
  reply.body?.cancel().catch(() => {});
  if (isRefused) throw new Error(translationService.t('serverError', { status }));
  return [];
}

/** Reads the category lists of the sections, all at once. One that fails does so for its section alone. */
export async function fetchXtreamCategories({
  baseUrl,
  fetchOptions,
  profileId,
  sections = ['live', 'vod', 'series'],
}: {
  /** The player-API address with its login. */
  baseUrl: string;
  fetchOptions?: FetchWithProxyOptions;
  profileId: string;
  sections?: readonly LibrarySection[];
}): Promise<XtreamCategoryFetchResult> {
  const failures: XtreamCategoryFetchResult['failures'] = {};
  const read = async (section: LibrarySection): Promise<unknown[]> => {
    if (!sections.includes(section)) return [];
    try {
      return await readCategories(`${baseUrl}&action=${ACTIONS[section]}`, fetchOptions);
    } catch (error) {
      failures[section] = error as Error;
      return [];
    }
  };
  const [liveCatData, vodCatData, seriesCatData] = await Promise.all([
    read('live'),
    read('vod'),
    read('series'),
  ]);
  return {
    liveCatData,
    vodCatData,
    seriesCatData,
    failures,
    liveCategoryIds: categoryIdsFrom(liveCatData),
    vodCategoryIds: categoryIdsFrom(vodCatData),
    seriesCategoryIds: categoryIdsFrom(seriesCatData),
    providerCategories: {
      live: toProviderCategories(profileId, 'live', liveCatData),
      movie: toProviderCategories(profileId, 'movie', vodCatData),
      series: toProviderCategories(profileId, 'series', seriesCatData),
    },
  };
}
