/** Nearly every family has one of these: the panel of most providers, that of today, and the portal that both imitate. */
export const PORTAL_KINDS = ['old panel', 'new panel', 'original portal'] as const;
export type PortalKind = (typeof PORTAL_KINDS)[number];

interface PortalFacts {
  /** What people type. */
  page: string;
  endpoints: readonly string[];
  contentType: string;
  /** What it says to an action that it does not know. */
  unknownAction: '' | { js: false };
  pageItems: number;
  /** The category "*" has them, too. */
  listsAdultTitles: boolean;
  /** So many requests may wait for their turn. */
  waitingRoom: number;
  /** So long an address can be opened, in seconds. */
  channelLink: number;
  filmLink: number;
  /** The next address ends the one before. */
  hasOneLink: boolean;
  deadLink: { status: number; isAttack: boolean };
}

const HOUR = 3_600;

export const PORTAL_FACTS: Record<PortalKind, PortalFacts> = {
  'old panel': {
    page: '/c/',
    endpoints: ['/portal.php', '/server/load.php'],
    contentType: 'text/javascript',
    unknownAction: '',
    pageItems: 14,
    listsAdultTitles: false,
    waitingRoom: 8,
    channelLink: 10,
    filmLink: 5 * HOUR,
    hasOneLink: true,
    deadLink: { status: 401, isAttack: true },
  },
  'new panel': {
    page: '/k7Lounge/c/',
    endpoints: ['/k7Lounge/portal.php'],
    contentType: 'text/javascript',
    unknownAction: '',
    pageItems: 10,
    listsAdultTitles: true,
    waitingRoom: 50,
    channelLink: Number.POSITIVE_INFINITY,
    filmLink: Number.POSITIVE_INFINITY,
    hasOneLink: false,
    deadLink: { status: 404, isAttack: false },
  },
  'original portal': {
    page: '/stalker_portal/c/',
    endpoints: ['/stalker_portal/server/load.php'],
    contentType: 'application/json',
    unknownAction: { js: false },
    pageItems: 14,
    listsAdultTitles: true,
    waitingRoom: Number.POSITIVE_INFINITY,
    channelLink: 5,
    filmLink: 2 * HOUR,
    hasOneLink: false,
    deadLink: { status: 404, isAttack: false },
  },
};

/** Numbers come as texts or as numbers, but some keep to one of them. */
const ALWAYS_NUMBERS = new Set([
  'status',
  'lock',
  'archive',
  'is_series',
  'has_files',
  'time',
  'max_page_items',
]);

/** Writes the numbers of a record as the portal does. */
export function spellNumbers(kind: PortalKind, record: object): object {
  const isText = (name: string) =>
    kind !== 'new panel' && !ALWAYS_NUMBERS.has(name) && !(name === 'total_items' && kind === 'old panel');
  return Object.fromEntries(
    Object.entries(record).map(([name, value]) => [
      name,
      typeof value === 'number' && isText(name) ? String(value) : value,
    ]),
  );
}
