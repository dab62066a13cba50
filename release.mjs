/**
 * Where the app finds newer versions of itself.
 * @typedef {object} UpdateSource
 * @property {string} server its origin, as in "https://updates.example.com"
 * @property {string} publicKey what an update must be signed for: "node host/updates/makeUpdate.mjs" prints it
 * @property {string} releasedAt when this release was made, as in "2027-01-31T18:00Z": what was signed before is no update
 */

/**
 * What whoever gives out a release fills in. The app does without what is not there.
 * @type {{ website: string | null, updates: UpdateSource | null }}
 */
export const RELEASE = {
  /** Origin of the legal pages, of help and of the service that takes diagnostics. */
  website: null,
  updates: null,
};
