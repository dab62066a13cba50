import { normalizeStalkerMediaId } from '../../core/providerAddresses/stalkerIds';
import type { LibrarySection } from '../../library/libraryTypes';
import { isJsonObject } from '../jsonObject';
import type { OperationScope, PortalCall } from './PortalConnection';
import { invalidResponse, StalkerProviderError } from './StalkerProviderError';
import { parseStalkerPageResponse, type StalkerPage, walkStalkerPages } from './stalkerPages';

/** The portal's words for the sections. */
export const PORTAL_TYPES: Record<LibrarySection, string> = { live: 'itv', vod: 'vod', series: 'series' };

const inCategory = (section: LibrarySection, categoryId: string) =>
  section === 'live' ? { genre: categoryId } : { category: categoryId };

function readCategories({ js }: { js?: unknown }): unknown[] {
  const list = isJsonObject(js) ? js.data : js;
  if (!Array.isArray(list)) throw invalidResponse('invalid category response');
  return list;
}

/** Portals of different age call the list differently. */
export async function fetchCategories(
  call: PortalCall,
  section: LibrarySection,
  scope: OperationScope,
): Promise<unknown[]> {
  const type = PORTAL_TYPES[section];
  const names = [`get_${type}_categories`, `get_${type}_category`, `get_genres_${type}`];
  let failure: unknown;
  for (const action of [...names, 'get_genres', 'get_categories']) {
    try {
      return readCategories(await call(action, { type }, section, scope));
    } catch (error) {
      const isFinal =
        error instanceof StalkerProviderError && ['auth', 'cancelled', 'timeout'].includes(error.code);
      if (isFinal) throw error;
      failure = error;
    }
  }
  throw failure;
}

export async function fetchOrderedList(
  call: PortalCall,
  section: LibrarySection,
  categoryId: string,
  page: number,
  scope: OperationScope,
): Promise<StalkerPage> {
  const category = inCategory(section, categoryId);
  const parameters = { type: PORTAL_TYPES[section], ...category, p: page, page, sortby: 'added' };
  return parseStalkerPageResponse(await call('get_ordered_list', parameters, section, scope));
}

/** Looks through a category for the command by which an item is played. */
export async function findPlaybackCommand(
  call: PortalCall,
  item: { section: LibrarySection; mediaId: string; categoryId: string },
  maxPages: number,
  scope: OperationScope,
): Promise<string | undefined> {
  const { section, mediaId, categoryId } = item;
  const list = { type: PORTAL_TYPES[section], ...inCategory(section, categoryId), sortby: 'added' };
  const pages = walkStalkerPages({
    loadPage: async (page) =>
      parseStalkerPageResponse(await call('get_ordered_list', { ...list, p: page, page }, section, scope)),
    maxPages,
    totals: ['totalPages', 'totalItems'],
    moved: () => invalidResponse('playback catalog page moved unexpectedly'),
    changed: () => invalidResponse('playback catalog totals changed'),
    endless: () => new StalkerProviderError('limit', 'playback catalog page limit exceeded'),
  });
  for await (const { items } of pages) {
    const found = items.find((record) => normalizeStalkerMediaId(record) === mediaId);
    if (isJsonObject(found)) {
      const command = found.cmd ?? found.command;
      return (typeof command === 'string' && command.trim()) || undefined;
    }
    if (items.length === 0) return undefined;
  }
  return undefined;
}
