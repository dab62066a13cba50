import type { LibrarySection } from '../../library/libraryTypes';
import { isJsonObject } from '../jsonObject';
import { PORTAL_TYPES } from './catalogueRequests';
import type { PortalCall } from './PortalConnection';
import type { OperationScope } from './PortalRequests';
import { invalidResponse } from './StalkerProviderError';

export interface PlaybackLinkRequest {
  section: LibrarySection;
  mediaId: string;
  command?: string;
  seriesId?: string;
  episodeId?: string;
  episodeNumber?: number;
}

/** Portals put the name of a player before the address. */
function readAddress(command: unknown): string {
  if (typeof command !== 'string') throw invalidResponse('missing playback command');
  const address = /https?:\/\/[^\s"']*/i.exec(command)?.[0];
  if (!address) throw invalidResponse('invalid playback command');
  if (!URL.canParse(address)) throw invalidResponse('invalid playback URL');
  return new URL(address).href;
}

/** The link works for a short time only. */
export async function fetchPlaybackLink(
  call: PortalCall,
  { section, mediaId, command, seriesId, episodeId, episodeNumber }: PlaybackLinkRequest,
  scope: OperationScope,
): Promise<string> {
  const parameters = {
    // An episode is a file like a film: no portal makes links of the type "series".
    type: PORTAL_TYPES[section === 'live' ? 'live' : 'vod'],
    cmd: command || mediaId,
    stream_id: mediaId,
    movie_id: mediaId,
    series_id: seriesId,
    episode_id: episodeNumber ?? episodeId,
    series: episodeNumber,
  };
  const { js } = await call('create_link', parameters, section, scope);
  const link = isJsonObject(js) ? js : {};
  return readAddress(link.cmd ?? link.url ?? link.stream_url);
}
