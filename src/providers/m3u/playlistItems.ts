import type { LibraryChannel, LibraryEpisode, LibraryMovie } from '../../library/libraryTypes';
import {
  type M3UIdentity,
  resolveM3UItemIdentity,
  resolveM3USeriesItemIdentity,
  sourceOfEpisode,
} from '../../library/playlistIdentity/m3uItemIdentities';
import { PlaylistIdSet } from './PlaylistIdSet';
import { type M3UEntryInfo, parseExtinfLine } from './parseExtinfLine';
import { normalizeTitlePart, parseSeriesEpisode } from './parseSeriesEpisode';
import type { SharedNames } from './SharedNames';

/** Worked out for the id, and needed again by the library. */
export interface Identified {
  identity: M3UIdentity;
}

/** One episode together with what its series needs to be known by. */
export interface M3USeriesEpisodeEntry extends Identified {
  seriesId: string;
  seriesName: string;
  cover?: string;
  group?: string;
  categoryId?: string;
  /** The naming of the series as it counts for its identity. */
  seriesSignature: string;
  seasonNumber: number;
  episode: LibraryEpisode;
}

export type M3UItem =
  | { kind: 'channel'; channel: LibraryChannel & Identified; sharesTvgName: boolean }
  | { kind: 'movie'; movie: LibraryMovie & Identified }
  | { kind: 'episode'; entry: M3USeriesEpisodeEntry };

/** Where episodes without a number of their own get it from, by series and season. */
export type EpisodeNumbering = (seriesId: string, seasonNumber: number) => number;

const STREAM_ADDRESS = /^https?:\/\//i;
const FILM_PATH = /\/(?:movie|series)(?:\/|$)/i;
const MOVIE_PATH = /\/movie(?:\/|$)/i;
/** Today's account servers hide in a token what an address leads to. Behind films and episodes they note the file's ending. */
const HIDDEN_FILM = /\/play\/[^/]+#\.\w+$/;
const NUMBERED_EPISODE = / S\d{2,}E\d{2,}$/;
const GROUP_PREFIX = '#EXTGRP:';

function kindOfAddress(url: string, name: string): 'live' | 'movie' | 'series' {
  if (FILM_PATH.test(url)) return MOVIE_PATH.test(url) ? 'movie' : 'series';
  if (!HIDDEN_FILM.test(url)) return 'live';
  return NUMBERED_EPISODE.test(name) ? 'series' : 'movie';
}

/** Reads a playlist line by line; an item appears with the line that holds its address. */
export class M3UPlaylistItems {
  #pending: M3UEntryInfo | null = null;
  readonly #acceptedIds = {
    channel: new PlaylistIdSet(),
    movie: new PlaylistIdSet(),
    episode: new PlaylistIdSet(),
  };
  readonly #nextEpisode: EpisodeNumbering;
  readonly #sharedNames: SharedNames;

  constructor(nextEpisode: EpisodeNumbering, sharedNames: SharedNames) {
    this.#nextEpisode = nextEpisode;
    this.#sharedNames = sharedNames;
  }

  get channelCount(): number {
    return this.#acceptedIds.channel.size;
  }

  get movieCount(): number {
    return this.#acceptedIds.movie.size;
  }

  /** An entry whose id was seen before gives nothing. */
  takeLine(rawLine: string): M3UItem | null {
    const line = rawLine.trim();
    if (!line) return null;
    if (line.startsWith('#EXTINF:')) {
      this.#pending = parseExtinfLine(line);
      if (this.#pending) this.#sharedNames.take(this.#pending);
      return null;
    }
    const info = this.#pending;
    if (!info) return null;
    if (line.startsWith('#')) {
      const group = line.startsWith(GROUP_PREFIX) ? line.slice(GROUP_PREFIX.length).trim() : '';
      if (group) info.group = group;
      return null;
    }
    this.#pending = null;
    return STREAM_ADDRESS.test(line) ? this.#createItem(info, line) : null;
  }

  #createItem(info: M3UEntryInfo, url: string): M3UItem | null {
    const kind = info.mediaType ?? kindOfAddress(url, info.name);
    if (kind === 'series') return this.#createEpisode(info, url);

    const { logo, group, groupId, tvgId } = info;
    const tvgName = (kind === 'live' && info.tvgName?.trim()) || undefined;
    const isShared = tvgName !== undefined && this.#sharedNames.has(tvgName);
    // A quotation mark in a name ends the attribute, not the name.
    const isCut = tvgName !== undefined && info.name.startsWith(`${info.tvgName}"`);
    const name = ((isShared || isCut) && info.name) || (tvgName ?? info.name);
    const keyName = tvgName ?? info.keyName ?? name;
    const identity = resolveM3UItemIdentity({ url, name: keyName, mediaType: kind, group, groupId, tvgId });
    const { id } = identity;
    const accepted = this.#acceptedIds[kind === 'live' ? 'channel' : 'movie'];
    const providerOrder = accepted.size;
    if (!accepted.add(id)) return null;
    const categoryId = groupId ?? group;
    if (kind === 'movie') {
      return {
        kind: 'movie',
        movie: { id, providerOrder, name, streamUrl: url, cover: logo, group, categoryId, identity },
      };
    }
    const { tvArchive, catchupDays, catchupId, catchupSource } = info;
    return {
      kind: 'channel',
      sharesTvgName: isShared,
      channel: {
        id,
        providerOrder,
        name,
        url,
        logo,
        group,
        categoryId,
        tvgId,
        tvArchive,
        catchupDays,
        catchupId,
        catchupSource,
        identity,
      },
    };
  }

  #createEpisode(info: M3UEntryInfo, url: string): M3UItem | null {
    const { group, groupId, tvgId } = info;
    const { keyName = info.name } = info;
    const marker = parseSeriesEpisode(keyName);
    const seriesKeyName = marker?.seriesName ?? (normalizeTitlePart(keyName) || keyName);
    const beforeKey = info.name.slice(0, info.name.length - keyName.length);
    const seriesName = normalizeTitlePart(beforeKey + seriesKeyName) || seriesKeyName;
    const seasonNumber = marker?.seasonNumber ?? 1;
    const series = { url, name: seriesKeyName, mediaType: 'series', group, groupId } as const;
    const { id: seriesId, metadataSignature: seriesSignature } = resolveM3USeriesItemIdentity(series);
    const episodeNumber = marker?.episodeNumber ?? this.#nextEpisode(seriesId, seasonNumber);
    const source = sourceOfEpisode(series, seasonNumber, episodeNumber);
    const identity = resolveM3UItemIdentity(source);
    const id = tvgId ? resolveM3UItemIdentity({ ...source, tvgId }).id : identity.id;
    if (!this.#acceptedIds.episode.add(id)) return null;
    return {
      kind: 'episode',
      entry: {
        seriesId,
        seriesName,
        seriesSignature,
        cover: info.logo,
        group,
        categoryId: groupId ?? group,
        seasonNumber,
        identity,
        episode: { id, name: marker?.episodeTitle ?? info.name, streamUrl: url, episodeNumber },
      },
    };
  }
}
