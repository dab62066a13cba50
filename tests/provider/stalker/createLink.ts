import type { Catalogue, CatalogueEntry } from '../catalogue';
import type { PortalLinks } from './PortalLinks';
import { addressElsewhere, hasFiles, numberOfAddress, numberOfFile } from './PortalLists';
import type { PortalKind } from './portalKinds';

export interface LinkRequest {
  kind: PortalKind;
  catalogue: Catalogue;
  links: PortalLinks;
  origin: string;
  hasAdvertising: boolean;
}

interface Found {
  id: number;
  entry: CatalogueEntry;
}

/** The season's command and the number of the episode, or the command of a film. */
function idOfFile(command: string, episode: number): number {
  try {
    const { type, stream_id, series_id, season_num } = JSON.parse(Buffer.from(command, 'base64').toString());
    return type === 'movie' ? stream_id : series_id * 1000 + (season_num - 1) * 100 + episode;
  } catch {
    return 0;
  }
}

/** An address for what the command names; nothing for a type of which the portal makes none. */
export function createLink(request: LinkRequest, query: URLSearchParams): object | undefined {
  const type = query.get('type') ?? '';
  if (!['itv', 'vod'].includes(type)) return undefined;
  const { kind, catalogue } = request;
  const command = query.get('cmd') ?? '';
  const find = (id: number): Found | undefined => {
    const entry = id > 0 ? catalogue.entry(id) : null;
    return entry ? { id, entry } : undefined;
  };
  if (kind === 'original portal') return linkOfOriginal(request, query, command, find);
  return type === 'itv'
    ? linkOfChannel(request, command, find)
    : linkOfFile(request, find(idOfFile(command, Number(query.get('series')))), command);
}

const answer = (id: unknown, cmd: string | null, error = '') => ({
  js: { id, cmd, error },
  streamer_id: 0,
  link_id: 0,
  load: 0,
  error,
});

/** Panels make something of whatever they are given, also where it leads nowhere. */
function linkOfChannel(
  { links, origin, kind }: LinkRequest,
  command: string,
  find: (id: number) => Found | undefined,
): object {
  const [, number, elsewhere] = /\/ch\/(\d+)_([^_]*)/.exec(command) ?? [];
  if (elsewhere) return answer(number, `ffmpeg ${elsewhere}`);
  const found = find(Number(number));
  if (found) return answer(number, `ffmpeg ${origin}${links.create(found.id, found.entry)}`);
  const nonsense = command.slice(command.length / 2);
  return answer(nonsense, `ffmpeg ${origin}${kind === 'old panel' ? '/anna/x1/' : '/play/'}${nonsense}`);
}

function linkOfFile({ links, origin, kind }: LinkRequest, found: Found | undefined, command: string): object {
  if (found) {
    const address = `ffmpeg ${origin}${links.create(found.id, found.entry)}`;
    return { js: { id: String(found.id), cmd: address, load: '', subtitles: [], error: '' } };
  }
  // Asked for nothing that exists, the old one has ended the address before all the same.
  if (kind === 'old panel') links.end();
  const isEpisode = Buffer.from(command, 'base64').toString().includes('series');
  const error = isEpisode ? 'player_file_missing' : '';
  return { js: { id: null, cmd: kind === 'old panel' ? null : `ffmpeg ${origin}/play/0`, error } };
}

function linkOfOriginal(
  { links, origin, hasAdvertising }: LinkRequest,
  query: URLSearchParams,
  command: string,
  find: (id: number) => Found | undefined,
): object {
  const isChannel = query.get('type') === 'itv';
  const [, number] =
    (isChannel ? /\/ch\/(\d+)/ : /^(?:auto )?\/media\/(?:file_)?(\d+)\.mpg/).exec(command) ?? [];
  const isFile = command.includes('file_');
  const found = find(
    isChannel
      ? Number(number) - numberOfAddress(0)
      : Math.floor(Number(number) / (isFile ? numberOfFile(1, 0) : 1)),
  );
  if (!found || (!isFile && !isChannel && found.id < 900_000 && hasFiles(found.id))) {
    return answer(
      query.get('type') === 'itv' ? '' : Number(number) || 0,
      '',
      isChannel ? 'link_fault' : 'nothing_to_play',
    );
  }
  if (hasAdvertising && isChannel && query.get('disable_ad') !== '1') {
    const advert = { id: 3, media_type: 'advert', cmd: `ffmpeg ${origin}/advert.mp4` };
    return { js: [advert] };
  }
  const elsewhere = isChannel ? undefined : addressElsewhere(origin, found.id);
  if (elsewhere) return answer(found.id, elsewhere);
  const place = isChannel ? '' : ' position:0 media_len:5400';
  return answer(String(found.id), `ffmpeg ${origin}${links.create(found.id, found.entry)}${place}`);
}
