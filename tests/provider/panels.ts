import type { ArchiveFaults } from '../media/archive';

export type PanelKind = 'old' | 'new';

/** How one of the two programs answers that run on nearly all servers of accounts. */
export interface Panel {
  /** The status of what an account does not get. There is no body. */
  refusals: {
    question: number;
    playlist: number;
    guide: number;
    stream: number;
    ending: number;
    foreignStream: number;
  };
  /** An account that has ended may sign in, and gets that answer to everything. Its channels are refused. */
  greetsEndedAccounts: boolean;
  /** Every question to the player API counts towards a lock-out, not only what is refused. */
  countsQuestions: boolean;
  /** Every stream is sent from an address that lasts for seconds. Otherwise some are, for good. */
  hasShortAddresses: boolean;
  /** Both keep a file for each minute, and begin with one of them whatever part is asked for. */
  recordings: ArchiveFaults;
  /** Playlists come with their length, and nothing ends their last line. */
  announcesLists: boolean;
  /** Playlists have an address without a query, too. */
  hasListsInPaths: boolean;
  /** How far the guide reaches for whoever does not ask for more days. */
  guideDays: number;
  /** Lists tell what films are about, and name all categories of an item. */
  hasLongLists: boolean;
  /** Signs of HTML in names are written as HTML writes them. */
  escapesNames: boolean;
  /** Episodes are numbered by their place in the season, whatever their titles say. */
  countsEpisodes: boolean;
}

export const PANELS: Record<PanelKind, Panel> = {
  old: {
    refusals: { question: 200, playlist: 404, guide: 401, stream: 401, ending: 405, foreignStream: 406 },
    greetsEndedAccounts: true,
    countsQuestions: true,
    hasShortAddresses: false,
    recordings: { sendsPartsFrom: 'their minute' },
    announcesLists: true,
    hasListsInPaths: false,
    guideDays: 1,
    hasLongLists: false,
    escapesNames: false,
    countsEpisodes: true,
  },
  new: {
    refusals: { question: 404, playlist: 404, guide: 404, stream: 404, ending: 404, foreignStream: 404 },
    greetsEndedAccounts: false,
    countsQuestions: false,
    hasShortAddresses: true,
    recordings: { sendsPartsFrom: 'the beginning' },
    announcesLists: false,
    hasListsInPaths: true,
    guideDays: 2,
    hasLongLists: true,
    escapesNames: true,
    countsEpisodes: false,
  },
};
