import type { HomeReturnParams, HomeRouteParams, HomeTabId } from '../core/routeParams';
import {
  rememberTvFocusedCategory,
  rememberTvPlayedChannel,
  rememberTvRestoreFocusTarget,
} from '../tv/focus/rememberTvFocus';
import { getTvFocusMemory } from '../tv/focus/TvFocusMemory';

type Key = string | null | undefined;

interface PlayerReturn {
  /** The title of the category as the live tab shows it. */
  categoryId?: Key;
  channelId?: Key;
  contentKey?: Key;
  returnTab?: HomeTabId;
}

/** What the home screen is told when the player gives way to it. */
export function createTvPlayerReturnParams(target: PlayerReturn): HomeReturnParams {
  const params: HomeReturnParams = { returnTab: target.returnTab || 'channels' };
  if (target.channelId) params.focusChannelId = target.channelId;
  if (target.categoryId) params.returnGroupId = target.categoryId;
  if (target.contentKey) params.returnContentKey = target.contentKey;
  return params;
}

/** What the live tab takes from it. */
export function readTvLiveReturnTarget({ returnGroupId, focusChannelId }: HomeRouteParams = {}) {
  return { categoryId: returnGroupId?.trim(), channelId: focusChannelId?.trim() };
}

/** Called with the channel that the player starts with, and again with the one that it is left on. */
export function rememberTvPlayerEntry({
  categoryId,
  channelId,
}: Pick<PlayerReturn, 'categoryId' | 'channelId'>) {
  const memory = getTvFocusMemory();
  rememberTvFocusedCategory(memory, categoryId);
  if (!channelId) return;
  rememberTvPlayedChannel(memory, channelId, categoryId);
  rememberTvRestoreFocusTarget(memory, `channel:${channelId}`, categoryId ? `category:${categoryId}` : null);
}
