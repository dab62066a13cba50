import { delay } from '../../core/timing/delay';
import type { LibrarySection } from '../../library/libraryTypes';
import { isJsonObject } from '../jsonObject';
import type { PortalCall } from './PortalConnection';
import type { OperationScope } from './PortalRequests';
import {
  invalidResponse,
  isStalkerAuthError,
  isStalkerRefusal,
  isStalkerSilence,
  StalkerProviderError,
} from './StalkerProviderError';
import { parseStalkerPageResponse, type StalkerPage } from './stalkerPages';

const ASK_AGAIN_MS = 500;

/** The portal's words for the sections. */
export const PORTAL_TYPES: Record<LibrarySection, string> = { live: 'itv', vod: 'vod', series: 'series' };

/** The newest first, but channels in the order of their numbers. */
export const orderOf = (section: LibrarySection) => (section === 'live' ? 'number' : 'added');

export const inCategory = (section: LibrarySection, categoryId: string) =>
  section === 'live' ? { genre: categoryId } : { category: categoryId };

function readCategories({ js }: { js?: unknown }): unknown[] {
  const list = isJsonObject(js) ? js.data : js;
  if (!Array.isArray(list)) throw invalidResponse('invalid category response');
  return list;
}

/** Nearly all portals know no other name than the first. */
const categoryActions = (type: string) => [
  ...(type === 'itv' ? ['get_genres', 'get_categories'] : ['get_categories', 'get_genres']),
  ...[`get_${type}_categories`, `get_${type}_category`, `get_genres_${type}`],
];

/** Nothing for series where the portal keeps them among its films. */
export async function fetchCategories(
  call: PortalCall,
  section: LibrarySection,
  scope: OperationScope,
): Promise<unknown[] | undefined> {
  const type = PORTAL_TYPES[section];
  let failure: unknown;
  for (const action of categoryActions(type)) {
    try {
      const reply = await call(action, { type }, section, scope);
      // So it answers to every type that it does not know.
      if (section === 'series' && reply.js === false) return undefined;
      return readCategories(reply);
    } catch (error) {
      const isFinal =
        error instanceof StalkerProviderError &&
        ['auth', 'refused', 'busy', 'cancelled', 'timeout'].includes(error.code);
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
  search?: string,
): Promise<StalkerPage> {
  const category = inCategory(section, categoryId);
  const parameters = {
    type: PORTAL_TYPES[section],
    ...category,
    p: page,
    page,
    sortby: orderOf(section),
    search,
  };
  return parseStalkerPageResponse(await call('get_ordered_list', parameters, section, scope));
}

/** Busy portals let some of their replies fail, or send them empty. One that refuses something in words means it. */
export async function askTwice<T>(ask: () => Promise<T>, signal?: AbortSignal): Promise<T> {
  return ask().catch(async (error) => {
    const isMeant = isStalkerAuthError(error) || (isStalkerRefusal(error) && !isStalkerSilence(error));
    if (isMeant) throw error;
    await delay(ASK_AGAIN_MS, signal).catch(() => {});
    if (signal?.aborted) throw error;
    return ask();
  });
}
