/** The header by which the relay tells the second at which a live stream goes on. */
export const LIVE_FROM = 'X-Live-From';
