import { normalizeStalkerMediaId } from '../../core/providerAddresses/stalkerIds';
import type { LibrarySection } from '../../library/libraryTypes';
import { isJsonObject, type JsonObject } from '../jsonObject';
import { pickFirstString } from '../series/pickFirst';
import { PORTAL_TYPES } from './catalogueRequests';
import type { PortalCall } from './PortalConnection';
import type { OperationScope } from './PortalRequests';
import { invalidResponse } from './StalkerProviderError';
import { isZero } from './stalkerCategories';
import { parseStalkerPageResponse } from './stalkerPages';

export interface PlaybackLinkRequest {
  section: LibrarySection;
  mediaId: string;
  command?: string;
  seriesId?: string;
  episodeId?: string;
  episodeNumber?: number;
}

/** A word of our own before an address that needs no link. */
const AS_IT_IS = 'as-it-is ';

/** Such an address may hold a password that changes with each sign-in, also with that of another television. */
export const mayEndWithSession = (command: string): boolean => command.startsWith(AS_IT_IS);

/** Portals put the name of a player before the address. */
const findAddress = (command: string) => /https?:\/\/[^\s"']*/i.exec(command)?.[0];

function readAddress(command: unknown): string {
  if (typeof command !== 'string') throw invalidResponse('missing playback command');
  const address = findAddress(command);
  if (!address) throw invalidResponse('invalid playback command');
  if (!URL.canParse(address)) throw invalidResponse('invalid playback URL');
  return new URL(address).href;
}

/** Some channels have one behind their number. Asked for a link, portals make nonsense of it, and end the link before. */
const findAddressElsewhere = (command = '') => /\/ch\/\d+_(https?:\/\/\S+)/i.exec(command)?.[1];

/** What an item of a list is played by. Some channels are listed with the address at which they play. */
export function playbackCommandOf(item: JsonObject): string | undefined {
  const command = pickFirstString(item.cmd ?? item.command);
  if (!command) return undefined;
  // Films that lie elsewhere are listed with their address, too, but links are made for their number alone.
  const isFilmElsewhere = findAddress(command) && (item.is_file || pickFirstString(item.rtsp_url));
  if (isFilmElsewhere) return `/media/${item.is_file ? 'file_' : ''}${normalizeStalkerMediaId(item)}.mpg`;
  // Where the portal chooses among several servers, it lists a number all the same.
  const isListed = isZero(item.use_http_tmp_link) && !/\/ch\/\d+(_|$)/.test(command);
  const address = isListed ? findAddress(command) : undefined;
  return address ? AS_IT_IS + address : command;
}

/** The address at which an item plays, for some seconds or hours. */
export async function fetchPlaybackLink(
  call: PortalCall,
  { section, mediaId, command, seriesId, episodeId, episodeNumber }: PlaybackLinkRequest,
  scope: OperationScope,
): Promise<string> {
  const ownAddress = command?.startsWith(AS_IT_IS) ? command : findAddressElsewhere(command);
  if (ownAddress) return readAddress(ownAddress);
  const parameters = {
    // An episode is a file like a film: no portal makes links of the type "series".
    type: PORTAL_TYPES[section === 'live' ? 'live' : 'vod'],
    cmd: command || mediaId,
    stream_id: mediaId,
    movie_id: mediaId,
    series_id: seriesId,
    episode_id: episodeNumber ?? episodeId,
    series: episodeNumber,
    // Only set-top boxes can play what comes before a channel.
    disable_ad: 1,
  };
  const { js } = await call('create_link', parameters, section, scope);
  const link = isJsonObject(js) ? js : {};
  // Many make an address of whatever they are asked for, and tell by the id that it leads nowhere.
  const leadsNowhere = 'id' in link && !normalizeStalkerMediaId(link) && (link.error || !command);
  if (leadsNowhere) throw invalidResponse('missing playback command');
  return readAddress(link.cmd ?? link.url ?? link.stream_url);
}

/** Some portals keep films and episodes in several files, and make links for these alone. The first is the best. */
export async function fetchFileCommand(
  call: PortalCall,
  { titleId, seasonId, episodeId }: { titleId: string; seasonId?: string; episodeId?: string },
  scope: OperationScope,
): Promise<string | undefined> {
  const title = { movie_id: titleId, season_id: seasonId ?? 0, episode_id: episodeId ?? 0 };
  const list = { type: PORTAL_TYPES.vod, ...title, p: 1, page: 1 };
  const { items } = parseStalkerPageResponse(await call('get_ordered_list', list, 'vod', scope));
  // Others take no notice of the title, and list all films.
  const file = items.filter(isJsonObject).find((item) => item.is_file);
  return file && playbackCommandOf(file);
}
